# The booth as a Debian package: scripts/make-package. Everything lies below /opt/snapkiosk as in a build folder.
set(bin ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
set(CMAKE_SKIP_INSTALL_ALL_DEPENDENCY ON) # make-package has built what it needs
install(PROGRAMS $<TARGET_FILE:snapkiosk_app> $<TARGET_FILE:plug_watch> $<TARGET_FILE:mp4_encoder>
  $<TARGET_FILE:animation_drawer> $<TARGET_FILE:glowcore> $<TARGET_FILE:glowlink>
  ${bin}/install-update
  DESTINATION bin)
# The libraries of ours that these use.
install(CODE "
  file(GET_RUNTIME_DEPENDENCIES EXECUTABLES $<TARGET_FILE:snapkiosk_app> LIBRARIES $<TARGET_FILE:glowcore>
    RESOLVED_DEPENDENCIES_VAR libraries CONFLICTING_DEPENDENCIES_PREFIX other POST_INCLUDE_REGEXES ^${bin}/
    POST_EXCLUDE_REGEXES .*)
  file(INSTALL \${libraries} DESTINATION \${CMAKE_INSTALL_PREFIX}/bin)")
install(DIRECTORY assets ${CMAKE_BINARY_DIR}/release_key DESTINATION share/snapkiosk)
install(DIRECTORY lib/l10n DESTINATION share/snapkiosk/lib)
install(DIRECTORY ${CMAKE_BINARY_DIR}/share/snapkiosk DESTINATION share) # what the build makes, such as the films
install(FILES cmake/snapkiosk.desktop DESTINATION /usr/share/applications)
install(FILES cmake/snapkiosk.conf DESTINATION /usr/lib/systemd/system/user@.service.d)

# What it starts or loads at run time, dpkg-shlibdeps can't see.
file(STRINGS scripts/install-packages lines)
foreach(line IN LISTS lines)
  if(line MATCHES "^ *# (.*)")
    set(subject ${CMAKE_MATCH_1})
  elseif(subject STREQUAL running)
    string(REGEX MATCHALL "[^ ]+" packages ${line})
    list(APPEND needed ${packages})
  endif()
endforeach()
list(JOIN needed ", " CPACK_DEBIAN_PACKAGE_DEPENDS)

set(CPACK_PACKAGE_NAME snapkiosk)
set(CPACK_PACKAGE_VERSION ${BOOTH_VERSION})
set(CPACK_DEBIAN_PACKAGE_RELEASE ${BOOTH_BUILD})
set(CPACK_PACKAGE_CONTACT "Snap Kiosk <support@snapkiosk.example>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Photo booth for events")
set(CPACK_PACKAGING_INSTALL_PREFIX /opt/snapkiosk)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_COMPRESSION_TYPE gzip) # debsigs knows nothing newer than xz, which takes minutes
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS ${bin})
include(CPack)
