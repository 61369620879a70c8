# Libraries that have no Windows package are built from the sources that tools/setup.sh brings.
set(deps ${CMAKE_SOURCE_DIR}/build/deps)

add_library(Expat STATIC EXCLUDE_FROM_ALL
    ${deps}/expat/expat/lib/xmlparse.c ${deps}/expat/expat/lib/xmlrole.c ${deps}/expat/expat/lib/xmltok.c)
file(CONFIGURE OUTPUT expat/expat_config.h CONTENT
    "#define BYTEORDER 1234\n#define XML_CONTEXT_BYTES 1024\n#define XML_DTD 1\n#define XML_NS 1\n")
target_include_directories(Expat SYSTEM PUBLIC ${deps}/expat/expat/lib PRIVATE ${CMAKE_BINARY_DIR}/expat)
target_compile_definitions(Expat PUBLIC XML_STATIC)

set(xmlrpc ${deps}/xmlrpc-epi/src)
add_library(XmlRpcEpi STATIC EXCLUDE_FROM_ALL
    ${xmlrpc}/base64.c ${xmlrpc}/encodings.c ${xmlrpc}/queue.c ${xmlrpc}/simplestring.c
    ${xmlrpc}/system_methods.c ${xmlrpc}/xml_element.c ${xmlrpc}/xml_to_dandarpc.c ${xmlrpc}/xml_to_soap.c
    ${xmlrpc}/xml_to_xmlrpc.c ${xmlrpc}/xmlrpc.c ${xmlrpc}/xmlrpc_introspection.c
    ${CMAKE_SOURCE_DIR}/cmake/iconv/iconv.c)
target_include_directories(XmlRpcEpi SYSTEM PUBLIC ${xmlrpc} PRIVATE ${CMAKE_SOURCE_DIR}/cmake/iconv)
target_compile_options(XmlRpcEpi PRIVATE -w -funsigned-char) # characters of base64 texts are its indexes
target_compile_definitions(XmlRpcEpi PRIVATE _POSIX_THREAD_SAFE_FUNCTIONS) # gmtime_r
target_link_libraries(XmlRpcEpi PUBLIC Expat)

# The sound engine's device, mixer and WAV decoder.
add_library(Miniaudio STATIC EXCLUDE_FROM_ALL ${deps}/miniaudio/miniaudio.c)
target_include_directories(Miniaudio SYSTEM PUBLIC ${deps}/miniaudio)
target_compile_options(Miniaudio PRIVATE -w -O2 -msse2 -mfpmath=sse)
target_compile_definitions(Miniaudio PUBLIC MA_ENABLE_ONLY_SPECIFIC_BACKENDS MA_ENABLE_WASAPI MA_ENABLE_NULL
    MA_NO_RESOURCE_MANAGER MA_NO_ENCODING MA_NO_GENERATION MA_NO_FLAC MA_NO_MP3)

if(BUILD_TESTING)
    file(GLOB benchmark_sources ${deps}/benchmark/src/*.cc)
    list(FILTER benchmark_sources EXCLUDE REGEX "benchmark_main")
    add_library(GoogleBenchmark STATIC EXCLUDE_FROM_ALL ${benchmark_sources})
    target_include_directories(GoogleBenchmark SYSTEM PUBLIC ${deps}/benchmark/include)
    target_compile_definitions(GoogleBenchmark PUBLIC BENCHMARK_STATIC_DEFINE PRIVATE HAVE_STD_REGEX NDEBUG)
    target_compile_options(GoogleBenchmark PRIVATE -w)
    target_link_libraries(GoogleBenchmark PUBLIC shlwapi)
endif()
