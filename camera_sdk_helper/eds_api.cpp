/*
 * Finds the SDK's library at run time and fills the table of function pointers from it. load()
 * first brings in the claim shim, then tries the candidate paths in order until one opens, then
 * looks up the names of both lists in the header. A required name that is absent closes the SDK
 * again, so after a normal return the required pointers are set while optional ones may be null.
 */
#include "camera_sdk_helper/eds_api.h"

#include "camera_sdk_helper/bridge_state.h"

#include <cstdlib>
#include <dlfcn.h>
#include <filesystem>
#include <stdexcept>
#include <vector>

namespace {

namespace fs = std::filesystem;

fs::path program_folder() {
    // On failure this gives an empty path, so the search beside the program finds nothing and only
    // the environment's path is left.
    std::error_code ignored;
    return fs::read_symlink("/proc/self/exe", ignored).parent_path();
}

std::vector<std::string> candidates() {
    std::vector<std::string> found;
    if (const char *named = std::getenv("QINGLAN_EDSDK_PATH"); named && named[0] == '/') found.emplace_back(named);
    fs::path folder = program_folder();
    // For a program in /a/b/c/d it looks in that folder, then /a/b/c, /a/b and /a. The count must
    // end this, since the parent of "/" is "/" again.
    for (int levels = 0; levels < 4 && !folder.empty(); ++levels, folder = folder.parent_path()) {
        std::error_code ignored;
        const fs::path sdk = folder / "Frameworks/EDSDK.framework/EDSDK";
        if (fs::is_regular_file(sdk, ignored)) return found.push_back(sdk), found;
    }
    return found;
}

// It must stand before libusb when the SDK is loaded. Without it, kernel drivers may keep the camera.
void load_claimshim() {
    const std::string beside = program_folder() / "libclaimshim.so";
    for (const char *path : {beside.c_str(), "libclaimshim.so"}) {
        if (dlopen(path, RTLD_NOW | RTLD_GLOBAL)) return say("[claimshim] ✅ 已加载 libclaimshim.so: %s\n", path);
        say("[claimshim] ⚠️ 加载失败(%s): %s\n", path, dlerror());
    }
}

} // namespace

void EdsApi::load() {
    if (library) return;
    load_claimshim();
    for (const std::string &path : candidates()) {
        library = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
        if (!library) {
            say("[bridge] dlopen 失败 %s: %s\n", path.c_str(), dlerror());
            continue;
        }
        say("[bridge] 成功加载 EDSDK: %s\n", path.c_str());
        break;
    }
    if (!library)
        throw std::runtime_error(
            "EDSDK_DEPENDENCY_MISSING: 本应用未包含可用的 EDSDK，请修复安装包；不会加载其他应用的 SDK");

    std::string missing;
    const auto find = [&]<class Function>(Function &function, const char *name, bool required) {
        function = reinterpret_cast<Function>(dlsym(library, name));
        if (!function && required) missing = std::string("dlsym 失败: ") + name + " (" + dlerror() + ")";
    };
#define EDS_FIND(name) find(name, #name, true);
    EDS_REQUIRED(EDS_FIND)
#undef EDS_FIND
#define EDS_FIND(name) find(name, #name, false);
    EDS_OPTIONAL(EDS_FIND)
#undef EDS_FIND
    if (missing.empty()) return;
    // Makes `library` null again. Otherwise the next load() would return at its first line with a
    // half-filled table.
    unload();
    throw std::runtime_error(missing);
}

void EdsApi::unload() {
    // Clears the function pointers too, so that none points into a closed library.
    if (library) dlclose(library);
    *this = {};
}
