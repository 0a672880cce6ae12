# What `cmake --install` gives: the library, its headers and texts, a CMake package and a pkg-config file.
include(CMakePackageConfigHelpers)

set(PACKAGE_FOLDER ${CMAKE_INSTALL_LIBDIR}/cmake/quillet)

install(TARGETS quillet EXPORT quillet)
install(DIRECTORY include/ DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
# The library's own texts in other languages lie where its bundle is looked for.
install(DIRECTORY resources/ DESTINATION ${CMAKE_INSTALL_DATADIR}/quillet/kestrelhq.Quillet)
install(FILES docs/licences.txt DESTINATION ${CMAKE_INSTALL_DOCDIR})

# The exported targets need nothing else, so they are the whole package.
install(EXPORT quillet NAMESPACE quillet:: FILE quillet-config.cmake DESTINATION ${PACKAGE_FOLDER})
write_basic_package_version_file(quillet-config-version.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_BINARY_DIR}/quillet-config-version.cmake DESTINATION ${PACKAGE_FOLDER})

# Relative to the file itself, so that the installed folder can be moved.
file(RELATIVE_PATH PREFIX_FROM_PC ${CMAKE_INSTALL_FULL_LIBDIR}/pkgconfig ${CMAKE_INSTALL_PREFIX})
file(RELATIVE_PATH HEADERS_FROM_PC ${CMAKE_INSTALL_FULL_LIBDIR}/pkgconfig ${CMAKE_INSTALL_FULL_INCLUDEDIR})
configure_file(cmake/quillet.pc.in quillet.pc @ONLY)
install(FILES ${PROJECT_BINARY_DIR}/quillet.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)

# The library finds its resources from where it lies, in the build tree too.
file(RELATIVE_PATH DATA_FROM_LIBRARY ${CMAKE_INSTALL_FULL_LIBDIR} ${CMAKE_INSTALL_FULL_DATADIR})
target_compile_definitions(quillet-objects PRIVATE QUILLET_DATA_FROM_LIBRARY="${DATA_FROM_LIBRARY}")
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/quillet)
file(CREATE_LINK ${PROJECT_SOURCE_DIR}/resources ${PROJECT_BINARY_DIR}/quillet/kestrelhq.Quillet SYMBOLIC)
