#include "foundation/StaticEph.h"

#include "foundation/ProcessData.h"

namespace mostrane {
namespace {

constexpr double BdsTimeBehindGps = 14;
constexpr XYZPosition Pz90ToWgs84(-0.36, 0.08, 0.18); // the origin shift of PZ-90.02

BroadcastStore<KeplerNav>& StoreOf(SatelliteSystem system)
{
    ProcessData& data = ProcessData::Instance();
    switch (system) {
    case SystemBds:
        return data.bds;
    case SystemGalileo:
        return data.galileo;
    case SystemQzss:
        return data.qzss;
    default:
        return data.gps;
    }
}

std::optional<SatelliteState> GlonassInWgs84(const Epoch& time, int slot, bool precise)
{
    auto state = precise ? PreciseEphemeris::SatPosClock(time, SatNo(SystemGlonass, slot))
                         : BrdcEphR::SatPosClock(time, slot);
    if (state && precise)
        state->glonassChannel = GlonassChannel(slot);
    else if (state)
        state->position = state->position + Pz90ToWgs84;
    return state;
}

} // namespace

template <SatelliteSystem System>
void KeplerEphemeris<System>::AddRecord(const KeplerNav& record)
{
    StoreOf(System).Add(record);
}

template <SatelliteSystem System>
std::optional<SatelliteState> KeplerEphemeris<System>::SatPosClock(const Epoch& time, int prn)
{
    const Epoch systemTime = System == SystemBds ? time.MinusSeconds(BdsTimeBehindGps) : time;
    const auto record = StoreOf(System).Select(prn, systemTime);
    return record ? KeplerState(System, *record, systemTime) : std::nullopt;
}

template struct KeplerEphemeris<SystemGps>;
template struct KeplerEphemeris<SystemBds>;
template struct KeplerEphemeris<SystemGalileo>;
template struct KeplerEphemeris<SystemQzss>;

void BrdcEphR::AddRecord(const GLONav& record)
{
    ProcessData::Instance().glonass.Add(record);
}

std::optional<SatelliteState> BrdcEphR::SatPosClock(const Epoch& time, int slot)
{
    const auto record = ProcessData::Instance().glonass.Select(slot, time);
    return record ? GlonassState(*record, time) : std::nullopt;
}

int BrdcEphR::StoredChannel(int slot)
{
    const auto record = ProcessData::Instance().glonass.First(slot);
    return record ? record->channel : 0;
}

void PreciseEphemeris::AddSample(int sat, const Epoch& time, const XYZPosition& position,
                                 double clock)
{
    ProcessData::Instance().precise.Add(sat, {time, position, clock});
}

std::optional<SatelliteState> PreciseEphemeris::SatPosClock(const Epoch& time, int sat)
{
    return ProcessData::Instance().precise.Interpolate(sat, time);
}

std::optional<SatelliteState> StaticEph::SatPosClock(const Epoch& time, int sat, bool precise)
{
    if (SatSys(sat) == SystemBds3)
        sat = SatNo(SystemBds, BdsPrn(sat));
    int number = 0;
    const SatelliteSystem system = SatSys(sat, &number);
    if (system == SystemGlonass)
        return GlonassInWgs84(time, number, precise);
    if (precise)
        return PreciseEphemeris::SatPosClock(time, sat);
    switch (system) {
    case SystemGps:
        return BrdcEphG::SatPosClock(time, number);
    case SystemBds:
        return BrdcEphC::SatPosClock(time, number);
    case SystemGalileo:
        return BrdcEphE::SatPosClock(time, number);
    case SystemQzss:
        return BrdcEphJ::SatPosClock(time, number);
    default:
        return {};
    }
}

} // namespace mostrane
