/*
 * Opens a shared library from the folder of the running executable and keeps the loader's message
 * if that fails.
 */
#include "platform/native_library/native_library.h"

#include <cstdlib>
#include <dlfcn.h>
#include <filesystem>
#include <system_error>

NativeLibrary::NativeLibrary(const std::string &fileName, const char *overrideVariable) {
    const char *chosen = std::getenv(overrideVariable);
    std::error_code ignored;
    const auto folder = std::filesystem::read_symlink("/proc/self/exe", ignored).parent_path();
    // An override counts only as an absolute path; unset, empty or relative, it gives way to the
    // program's folder.
    path_ = chosen && *chosen == '/' ? chosen : (folder / fileName).string();
    handle_ = ::dlopen(path_.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!handle_) problem_ = ::dlerror();
}

void *NativeLibrary::symbol(const char *name) const { return handle_ ? ::dlsym(handle_, name) : nullptr; }

NativeLibrary openGlowcore() { return {"libglowcore.so", "QINGLAN_GLOWCORE_LIBRARY"}; }
