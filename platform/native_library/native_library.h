#pragma once

#include <string>

// One of the booth's own libraries, opened at run time. It is looked for beside the program only, never in the working
// folder, unless the environment variable names another file. It stays open until the program ends.
class NativeLibrary {
public:
    NativeLibrary(const std::string &fileName, const char *overrideVariable);

    bool isOpen() const { return handle_ != nullptr; }
    const std::string &path() const { return path_; }
    const std::string &problem() const { return problem_; }

    // Null if the library has no such function.
    template <class Function>
    void find(Function *&function, const char *name) const {
        function = reinterpret_cast<Function *>(symbol(name));
    }

private:
    void *symbol(const char *name) const;

    void *handle_ = nullptr;
    std::string path_;
    std::string problem_;
};

// The image engine. Whoever uses some of the functions in engine/glowcore.h opens it here and finds them by name.
NativeLibrary openGlowcore();
