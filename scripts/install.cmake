# Both programs share a folder with what they look for beside them, services.json for one. A link in bin and
# the desktop entry lead there.
set(program_folder lib/fetchora)
install(TARGETS fetchora tarnel DESTINATION ${program_folder})
install(FILES "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/Fetchora 6_originals.json" DESTINATION ${program_folder})
set(yt_dlp ${PROJECT_SOURCE_DIR}/build/yt-dlp/current) # both by ./run
set(quickjs ${PROJECT_SOURCE_DIR}/build/quickjs/current)
install(DIRECTORY ${yt_dlp}/bin ${yt_dlp}/lib ${quickjs}/bin DESTINATION ${program_folder}/yt-dlp
        USE_SOURCE_PERMISSIONS OPTIONAL)
install(FILES ${PROJECT_SOURCE_DIR}/resources/icons/fetchora.svg DESTINATION share/icons/hicolor/scalable/apps)
# Written where they belong: whoever installs may have no right to write into the build folder.
install(CODE "
    get_filename_component(prefix \"\${CMAKE_INSTALL_PREFIX}\" ABSOLUTE)
    set(program \"\${prefix}/${program_folder}/fetchora\")
    set(entry \"\${prefix}/share/applications/fetchora.desktop\")
    message(STATUS \"Installing: \$ENV{DESTDIR}\${entry}\")
    configure_file(\"${PROJECT_SOURCE_DIR}/resources/fetchora.desktop.in\" \"\$ENV{DESTDIR}\${entry}\" @ONLY)
    message(STATUS \"Installing: \$ENV{DESTDIR}\${prefix}/bin/fetchora\")
    file(MAKE_DIRECTORY \"\$ENV{DESTDIR}\${prefix}/bin\")
    file(CREATE_LINK ../${program_folder}/fetchora \"\$ENV{DESTDIR}\${prefix}/bin/fetchora\" SYMBOLIC)
    list(APPEND CMAKE_INSTALL_MANIFEST_FILES \"\${entry}\" \"\${prefix}/bin/fetchora\")
    # All is in place. What CMake does after this is to note in the build folder what it has installed, and
    # where it can't, it would call the whole installation failed.
    execute_process(COMMAND touch \"${PROJECT_BINARY_DIR}/install_manifest.txt\" RESULT_VARIABLE refused ERROR_QUIET)
    if(refused)
        return()
    endif()")
