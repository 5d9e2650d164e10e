# Makes a library of the .proto files of a folder, with protoc and its gRPC plugin. The headers are heavy and the code
# is not ours. So the library is built without our flags and our precompiled header, and only for targets that link it.
# Their .cpp files include, for example, "user.v1.grpc.pb.h".

# drovix_protocol(backend_messages FROM backend/protocol)
function(drovix_protocol name)
    cmake_parse_arguments(ARG "" "FROM" "" ${ARGN})
    find_package(Protobuf REQUIRED)
    find_package(gRPC CONFIG REQUIRED)
    set(folder ${CMAKE_SOURCE_DIR}/src/${ARG_FROM})
    set(generated ${CMAKE_BINARY_DIR}/generated/${ARG_FROM})
    file(MAKE_DIRECTORY ${generated})
    file(GLOB files CONFIGURE_DEPENDS ${folder}/*.proto)
    foreach(file ${files})
        cmake_path(GET file STEM LAST_ONLY stem)
        list(APPEND headers ${generated}/${stem}.pb.h ${generated}/${stem}.grpc.pb.h)
        list(APPEND messages ${generated}/${stem}.pb.cc)
        list(APPEND stubs ${stem}.grpc.pb.cc)
    endforeach()
    # All files at once: they import each other, and it takes less than a second.
    add_custom_command(OUTPUT ${headers} ${messages}
        COMMAND protobuf::protoc --proto_path=${folder} --cpp_out=${generated} --grpc_out=${generated}
            --plugin=protoc-gen-grpc=$<TARGET_FILE:gRPC::grpc_cpp_plugin> ${files}
        DEPENDS ${files} VERBATIM COMMENT "Generating ${name}")
    # Stubs compile together, a third faster in all. Messages can't: their files use the same static names.
    drovix_batches(stubs ${ARG_FROM} ${stubs})
    add_library(${name} STATIC EXCLUDE_FROM_ALL ${messages} ${stubs} ${headers})
    target_compile_options(${name} PRIVATE -w -O1 -g0)
    target_include_directories(${name} SYSTEM PUBLIC ${generated})
    # Private: their compiler options would keep others from using the precompiled header.
    target_link_libraries(${name} PRIVATE gRPC::grpc++ protobuf::libprotobuf)
endfunction()
