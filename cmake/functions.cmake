# What the folders' own CMakeLists.txt are written with.

# arx_room(NAME folder... [SVE] [OPTIONS option...]): an object library of every source in some folders. SVE code is compiled as such,
# the rest for any 64-bit Arm processor.
function(arx_room name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "SVE" "" "OPTIONS")
    set(patterns "")
    foreach(folder ${arg_UNPARSED_ARGUMENTS})
        list(APPEND patterns ${folder}/*.cpp ${folder}/*.S)
    endforeach()
    file(GLOB sources CONFIGURE_DEPENDS ${patterns})
    add_library(${name} OBJECT ${sources})
    if(arg_SVE)
        target_compile_options(${name} PRIVATE -march=armv8.2-a+sve)
    endif()
    target_compile_options(${name} PRIVATE ${arg_OPTIONS})
endfunction()

add_custom_target(libraries)  # what ./run builds and installs

# arx_library(NAME DESCRIPTION ROOMS room... EXPORTS file... [OPEN name...] [LIBRARIES library...] [LINK_OPTIONS option...]):
# the shared library of some rooms, which shows exactly the names in its export lists, and NAME_core, the same code as a static
# library for tests of what lies inside. Within the library every name means its own: the entry library has functions of the same
# names, and so may a program. Only an OPEN name means the program's own function or variable if it has one.
function(arx_library name description)
    cmake_parse_arguments(PARSE_ARGV 2 arg "" "" "ROOMS;EXPORTS;OPEN;LIBRARIES;LINK_OPTIONS")
    add_library(${name} SHARED)
    add_dependencies(libraries ${name})
    add_library(${name}_core STATIC)
    foreach(room ${arg_ROOMS})
        target_sources(${name} PRIVATE $<TARGET_OBJECTS:${room}>)
        target_sources(${name}_core PRIVATE $<TARGET_OBJECTS:${room}>)
    endforeach()
    foreach(target ${name} ${name}_core)
        set_target_properties(${target} PROPERTIES LINKER_LANGUAGE CXX)
        target_link_libraries(${target} PUBLIC ${arg_LIBRARIES} ${CMAKE_DL_LIBS})
    endforeach()

    set(names "")
    foreach(list ${arg_EXPORTS})
        set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${list})
        file(STRINGS ${list} lines REGEX "^[^#]")
        foreach(line ${lines})
            separate_arguments(line)
            list(APPEND names ${line})
        endforeach()
    endforeach()
    list(SORT names)
    list(JOIN names "\n" text)
    file(CONFIGURE OUTPUT ${name}.exports CONTENT "${text}\n")
    list(JOIN names ";\n    " text)
    file(CONFIGURE OUTPUT ${name}.map CONTENT "{\n  global:\n    ${text};\n  local: *;\n};\n")
    set(map ${CMAKE_CURRENT_BINARY_DIR}/${name}.map)
    set_target_properties(${name} PROPERTIES LINK_DEPENDS ${map})
    list(TRANSFORM arg_OPEN PREPEND -Wl,--export-dynamic-symbol=)
    target_link_options(${name} PRIVATE -Wl,--version-script=${map} -Wl,--no-undefined -Wl,--as-needed
        -Wl,-Bsymbolic ${arg_OPEN} ${arg_LINK_OPTIONS})
    add_test(NAME ${name}.exports COMMAND ${CMAKE_COMMAND} -DNM=${CMAKE_NM} -DLIBRARY=$<TARGET_FILE:${name}>
        -DLIST=${CMAKE_CURRENT_BINARY_DIR}/${name}.exports -P ${PROJECT_SOURCE_DIR}/cmake/check_exports.cmake)
    install(TARGETS ${name} LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
    file(RELATIVE_PATH prefix /${CMAKE_INSTALL_LIBDIR}/pkgconfig /)
    configure_file(${PROJECT_SOURCE_DIR}/cmake/library.pc.in ${name}.pc @ONLY)
    install(FILES ${CMAKE_CURRENT_BINARY_DIR}/${name}.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
endfunction()

# arx_test(NAME SOURCES file... LIBRARIES library... [ENVIRONMENT VAR=value...] [OPTIONS option...]):
# one program over GoogleTest and the test kit, run at every vector length. The tests are called NAME.128, .256, .512.
function(arx_test name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SOURCES;LIBRARIES;ENVIRONMENT;OPTIONS")
    add_executable(${name} ${arg_SOURCES})
    target_link_libraries(${name} PRIVATE ${arg_LIBRARIES} test_kit)
    target_compile_options(${name} PRIVATE ${arg_OPTIONS})
    arx_run(${name} ${name} ${arg_ENVIRONMENT})
endfunction()

# arx_run(NAME program [VAR=value...]): runs a test program again, as tests of another name, in another environment.
function(arx_run name program)
    foreach(bits 128 256 512)
        math(EXPR bytes "${bits} / 8")
        if(CMAKE_CROSSCOMPILING)
            add_test(NAME ${name}.${bits} COMMAND ${program})
        else()
            add_test(NAME ${name}.${bits} COMMAND at_vector_length ${bytes} $<TARGET_FILE:${program}>)
        endif()
        set_tests_properties(${name}.${bits} PROPERTIES SKIP_RETURN_CODE 77 TIMEOUT 900
            ENVIRONMENT "QEMU_CPU=max,sve-default-vector-length=${bytes};${ARGN}")
    endforeach()
endfunction()

# arx_mpi_run(NAME program n [argument...]): a test that runs a program on n processes, with 256-bit vectors. Waiting processes and
# threads give way to others, since there may be more of them than cores. What mpirun tells them goes by messages (gds=hash): emulated
# ones can't read the memory that a newer mpirun shares with them.
function(arx_mpi_run name program processes)
    add_test(NAME ${name} COMMAND mpirun --allow-run-as-root --oversubscribe -n ${processes}
        --mca btl_vader_single_copy_mechanism none --mca mpi_yield_when_idle 1
        ${CMAKE_CROSSCOMPILING_EMULATOR} $<TARGET_FILE:${program}> ${ARGN})
    set_tests_properties(${name} PROPERTIES PROCESSORS ${processes} TIMEOUT 300
        ENVIRONMENT "QEMU_CPU=max,sve-default-vector-length=32;OMP_NUM_THREADS=2;OMP_WAIT_POLICY=passive;PMIX_MCA_gds=hash")
endfunction()

# arx_mpi_test(NAME PROCESSES n... SOURCES file... LIBRARIES library... [OPTIONS option...]): one program over GoogleTest, on several
# numbers of processes. 6+2 stands for two groups that run it side by side, in a test called NAME.6.2.
function(arx_mpi_test name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "PROCESSES;SOURCES;LIBRARIES;OPTIONS")
    add_executable(${name} ${arg_SOURCES} ${PROJECT_SOURCE_DIR}/tests/kit/mpi_main.cpp)
    target_link_libraries(${name} PRIVATE ${arg_LIBRARIES} mpi test_kit GTest::gtest)
    target_compile_options(${name} PRIVATE ${arg_OPTIONS})
    foreach(groups ${arg_PROCESSES})
        math(EXPR processes ${groups})
        string(REPLACE "+" "." sizes ${groups})
        arx_mpi_run(${name}.${sizes} ${name} ${processes} ${groups})
    endforeach()
endfunction()
