# Language, warnings and code generation, the same for every target: precompiled headers can be
# shared only between targets that are compiled alike.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)

add_compile_options(-fPIC -pthread -Wall -Wextra -Wshadow -Wnon-virtual-dtor -Woverloaded-virtual
    -Werror)
add_link_options(-pthread)

# Between files that a unity build joins, these say nothing.
if(CMAKE_UNITY_BUILD)
    add_compile_options(-Wno-shadow -Wno-subobject-linkage)
endif()

# Records are filled by designated initialisers, which leave the other fields at their defaults.
add_compile_options(-Wno-missing-field-initializers)

# GCC 12 raises these inside the standard library's strings and optionals, on sound code.
add_compile_options(-Wno-restrict -Wno-maybe-uninitialized -Wno-stringop-overflow
    -Wno-stringop-overread -Wno-array-bounds)
