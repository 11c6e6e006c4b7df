# Lists the files of the package in `contents`, as the application wants to find them.
set(manifest ${contents}/Resources/qinglan-sdk-manifest.json)
file(REMOVE ${manifest})
file(GLOB_RECURSE files RELATIVE ${contents} ${contents}/*)
set(entries)
foreach(file IN LISTS files)
  file(SHA256 ${contents}/${file} digest)
  list(APPEND entries "{\"path\": \"${file}\", \"sha256\": \"${digest}\"}")
endforeach()
list(JOIN entries ",\n    " entries)
file(WRITE ${manifest} "{
  \"schemaVersion\": 1,
  \"vendor\": \"${vendor}\",
  \"sdkOrigin\": \"official-development-package\",
  \"hostImplementation\": \"Qinglan\",
  \"files\": [
    ${entries}
  ]
}
")
