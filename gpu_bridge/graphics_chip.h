#pragma once

#include <stdexcept>
#include <string>

// The message is for the log.
struct GraphicsError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct NoGraphicsChip : GraphicsError {
    NoGraphicsChip() : GraphicsError("no graphics chip that may be used") {}
};

// OpenGL ES on the graphics chip, without a window.
class GraphicsChip {
public:
    GraphicsChip(); // throws NoGraphicsChip
    ~GraphicsChip();
    GraphicsChip(const GraphicsChip &) = delete;
    GraphicsChip &operator=(const GraphicsChip &) = delete;

    const std::string &name() const { return name_; }

    // Lets the calling thread draw while it lives.
    class Turn {
    public:
        explicit Turn(const GraphicsChip &chip);
        ~Turn();
        Turn(const Turn &) = delete;
        Turn &operator=(const Turn &) = delete;

    private:
        void *const display_;
    };

private:
    bool open(void *device, bool software);

    void *display_ = nullptr, *context_ = nullptr;
    std::string name_;
};

// Throws when anything drawn since the last call went wrong.
void check_drawing();
