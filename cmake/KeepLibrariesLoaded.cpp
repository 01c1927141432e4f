// Part of every program and test in the preset asan. What an unloaded library still held would look
// like a leak, and nobody could tell whose.
extern "C" int dlclose(void*) noexcept
{
    return 0;
}
