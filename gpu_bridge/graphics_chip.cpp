/*
 * Opens an OpenGL ES 3.1 context without a window on the first EGL device that will do, and lends
 * it to one thread at a time. The constructor walks the devices and open() tries one, leaving
 * display, context and name behind when it succeeds. Drawing, check_drawing() included, belongs
 * inside a Turn, which binds the context to the calling thread and releases it at the end.
 */
#include "gpu_bridge/graphics_chip.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GLES3/gl31.h>

#include <cstdlib>
#include <cstring>
#include <utility>

namespace {

template <class Function>
Function extension(const char *name) {
    // Null when EGL doesn't offer the function, so the pointers are tested before they are called.
    return reinterpret_cast<Function>(eglGetProcAddress(name));
}

bool has(const char *extensions, const char *name) { return extensions && std::strstr(extensions, name); }

bool may_draw_without_chip() {
    const char *wish = std::getenv("BOOTH_GPU");
    return wish && std::strcmp(wish, "software") == 0;
}

// A device can have a node of its own and still be drawn for by the processor.
bool is_software(const std::string &renderer) {
    return renderer.find("llvmpipe") != std::string::npos || renderer.find("softpipe") != std::string::npos ||
           renderer.find("swrast") != std::string::npos;
}

} // namespace

GraphicsChip::GraphicsChip() {
    const auto list = extension<PFNEGLQUERYDEVICESEXTPROC>("eglQueryDevicesEXT");
    const auto describe = extension<PFNEGLQUERYDEVICESTRINGEXTPROC>("eglQueryDeviceStringEXT");
    EGLDeviceEXT devices[16];
    EGLint count = 0;
    if (!list || !describe || !list(16, devices, &count)) throw NoGraphicsChip();
    // The second round takes just the devices that declare themselves software, and is reached
    // only with the wish for it. With a software device listed first and a real one second, the
    // real one is still tried first.
    for (const bool software : {false, true}) { // a real one first
        if (software && !may_draw_without_chip()) break;
        for (EGLint i = 0; i < count; ++i) {
            if (has(describe(devices[i], EGL_EXTENSIONS), "EGL_MESA_device_software") != software) continue;
            if (open(devices[i], software)) return;
        }
    }
    throw NoGraphicsChip();
}

// The display stays open: whoever else in this program draws on the same device has the same one.
GraphicsChip::~GraphicsChip() { eglDestroyContext(display_, context_); }

bool GraphicsChip::open(void *device, bool software) {
    const auto display_of = extension<PFNEGLGETPLATFORMDISPLAYEXTPROC>("eglGetPlatformDisplayEXT");
    display_ = display_of ? display_of(EGL_PLATFORM_DEVICE_EXT, device, nullptr) : EGL_NO_DISPLAY;
    if (!display_ || !eglInitialize(display_, nullptr, nullptr)) return false;
    // Without a surface type EGL would look for configs that can draw to windows.
    constexpr EGLint wanted[] = {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_NONE};
    // When the chip was reset, drawing fails instead of going on with anything.
    const bool tells = has(eglQueryString(display_, EGL_EXTENSIONS), "EGL_EXT_create_context_robustness");
    // Without the extension the fifth entry is EGL_NONE, which ends the list there, and the rest
    // isn't read.
    const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION,
                              3,
                              EGL_CONTEXT_MINOR_VERSION,
                              1,
                              tells ? EGL_CONTEXT_OPENGL_RESET_NOTIFICATION_STRATEGY_EXT : EGL_NONE,
                              EGL_LOSE_CONTEXT_ON_RESET_EXT,
                              EGL_NONE};
    EGLConfig config = nullptr;
    EGLint configs = 0;
    eglBindAPI(EGL_OPENGL_ES_API);
    // EGL reports success even when no config matches, hence the look at the count.
    if (eglChooseConfig(display_, wanted, &config, 1, &configs) && configs == 1)
        context_ = eglCreateContext(display_, config, EGL_NO_CONTEXT, version);
    // The name can be read only while the context is current. It is released again at once, so
    // that another thread can take it.
    if (context_ && eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, context_)) {
        const GLubyte *name = glGetString(GL_RENDERER);
        name_ = name ? reinterpret_cast<const char *>(name) : "";
        eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        if (software || !is_software(name_) || may_draw_without_chip()) return true;
    }
    // The destructor doesn't run when the constructor throws, so a rejected context is destroyed
    // here. Null lets the next device start afresh.
    if (context_) eglDestroyContext(display_, std::exchange(context_, nullptr));
    return false;
}

GraphicsChip::Turn::Turn(const GraphicsChip &chip) : display_(chip.display_) {
    // The bound API is kept per thread, and this thread may have used another.
    eglBindAPI(EGL_OPENGL_ES_API);
    if (!eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, chip.context_))
        throw GraphicsError("the chip's context is lost");
}

// Turns can't be nested: the end of the inner one leaves the thread without a context.
GraphicsChip::Turn::~Turn() { eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT); }

void check_drawing() {
    // Reading the error also clears it. The number is decimal, so running out of memory, 0x0505,
    // is logged as 1285.
    if (const GLenum error = glGetError()) throw GraphicsError("OpenGL error " + std::to_string(error));
}
