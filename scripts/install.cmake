# Both programs share a folder with what they look for beside them, services.json for one. A link in bin and
# the desktop entry lead there.
set(program_folder lib/fetchora)
set(made ${CMAKE_BINARY_DIR}/to_install)
file(MAKE_DIRECTORY ${made}) # now, so that it isn't root's
install(TARGETS fetchora tarnel DESTINATION ${program_folder})
install(FILES "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Fetchora 6_originals.json" DESTINATION ${program_folder})
set(fetched ${PROJECT_SOURCE_DIR}/build/yt-dlp/current) # by ./run
install(DIRECTORY ${fetched}/bin ${fetched}/lib DESTINATION ${program_folder}/yt-dlp USE_SOURCE_PERMISSIONS OPTIONAL)
install(FILES ${PROJECT_SOURCE_DIR}/resources/icons/fetchora.svg DESTINATION share/icons/hicolor/scalable/apps)
install(CODE "
    get_filename_component(prefix \"\${CMAKE_INSTALL_PREFIX}\" ABSOLUTE)
    set(program \"\${prefix}/${program_folder}/fetchora\")
    configure_file(\"${PROJECT_SOURCE_DIR}/resources/fetchora.desktop.in\" \"${made}/fetchora.desktop\" @ONLY)
    file(CREATE_LINK ../${program_folder}/fetchora \"${made}/fetchora\" SYMBOLIC)")
install(FILES ${made}/fetchora.desktop DESTINATION share/applications)
install(FILES ${made}/fetchora DESTINATION bin)
