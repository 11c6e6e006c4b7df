#pragma once

#include "gpu_bridge/shaders.h"

#include <GLES3/gl31.h>

#include <cstdint>
#include <span>

// What the chain draws with. All of it lives on the chip and needs a GraphicsChip::Turn, also to die.

class Program {
public:
    explicit Program(const shaders::Source &source);
    ~Program();
    Program(const Program &) = delete;
    Program &operator=(const Program &) = delete;

    const Program &use() const; // from here on everything is drawn with it

    const Program &set(const char *name, int value) const;
    const Program &set(const char *name, float value) const;
    const Program &set(const char *name, float x, float y) const;
    const Program &set(const char *name, float x, float y, float z) const;
    const Program &set(const char *name, float x, float y, float z, float w) const;
    const Program &set_pairs(const char *name, std::span<const float> values) const;
    const Program &set_quads(const char *name, std::span<const float> values) const;
    const Program &set_matrix(const char *name, const float (&rows)[9]) const;

private:
    GLint place(const char *name) const { return glGetUniformLocation(id_, name); }

    const GLuint id_;
};

// A picture that can be drawn into. Reading between its pixels mixes them.
class Texture {
public:
    enum Kind { colours, grey };
    explicit Texture(Kind kind = colours) : kind_(kind) {}
    ~Texture();
    Texture(const Texture &) = delete;
    Texture &operator=(const Texture &) = delete;

    void resize(int width, int height); // its content is undefined afterwards
    void write(const uint8_t *pixels);
    void read(uint8_t *pixels) const;

    void clear(float level) const;                                       // and draw into it
    void draw_into() const;                                              // from here on everything goes there
    void show(const Program &program, const char *name, int unit) const; // to a program that reads it
    void swap_red_and_blue() const;                                      // for whoever reads it

    int width() const { return width_; }
    int height() const { return height_; }

private:
    const Kind kind_;
    int width_ = 0, height_ = 0;
    GLuint id_ = 0, frame_ = 0;
};
