# Lays the printer's data beside a built or installed tintpress, with a manifest of both. The booth prints a panorama
# only if nothing has changed since.
#   cmake -D DATA=FROM -D WORKER=PREFIX/bin/tintpress -P data_folder.cmake    fills PREFIX/Resources/dnp_macos
cmake_path(GET WORKER PARENT_PATH bin)
cmake_path(SET folder NORMALIZE ${bin}/../Resources/dnp_macos)
file(REMOVE_RECURSE ${folder})
file(GLOB_RECURSE files RELATIVE ${DATA} ${DATA}/*)
set(manifest [[{"architecture": "universal", "model": "DS620", "files": {}}]])
foreach(file IN LISTS files)
  configure_file(${DATA}/${file} ${folder}/${file} COPYONLY)
  file(SIZE ${DATA}/${file} size)
  file(SHA256 ${DATA}/${file} hash)
  string(JSON manifest SET ${manifest} files ${file} "{\"size\": ${size}, \"sha256\": \"${hash}\"}")
endforeach()
file(SHA256 ${WORKER} hash)
string(JSON manifest SET ${manifest} workerSha256 "\"${hash}\"")
file(WRITE ${folder}/manifest.json ${manifest}\n)
