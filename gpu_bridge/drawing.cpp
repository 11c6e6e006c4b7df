/*
 * Wraps the programs and textures that the chip draws with. A Program is compiled and linked on
 * construction, then put in use and given its values through chained calls. A Texture has no
 * storage until resize, which also ties it to a framebuffer so that it can be drawn into and read
 * back. The calls change the state of the current OpenGL context, so their order matters: use()
 * comes before set(), and resize() before any drawing.
 */
#include "gpu_bridge/drawing.h"

#include "gpu_bridge/graphics_chip.h"

namespace {

GLuint compile(const shaders::Source &source) {
    const GLuint program = glCreateProgram();
    for (const auto &[type, text] :
         {std::pair{GL_VERTEX_SHADER, source.vertex}, {GL_FRAGMENT_SHADER, source.fragment}}) {
        const GLuint shader = glCreateShader(type);
        // Without lengths, OpenGL expects the text to end in a zero.
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        glDeleteShader(shader); // goes with the program
    }
    // A binding takes effect at the next link, so it has to stand before it. It gives the
    // attribute the same slot in each program.
    glBindAttribLocation(program, 0, "at");
    glLinkProgram(program);
    GLint linked = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    // A shader that fails to compile makes the link fail too, so this one check covers both.
    if (linked) return program;
    char problem[512] = "";
    glGetProgramInfoLog(program, sizeof problem, nullptr, problem);
    // No Program exists yet when this throws, so its destructor would not free the id.
    glDeleteProgram(program);
    throw GraphicsError(std::string("the chip's driver refuses a program: ") + problem);
}

} // namespace

Program::Program(const shaders::Source &source) : id_(compile(source)) {}

Program::~Program() { glDeleteProgram(id_); }

const Program &Program::use() const {
    glUseProgram(id_);
    return *this;
}

// This and the other setters write to the program in use, so use() has to come first. A name that
// the linked program lacks gives place -1, which OpenGL ignores without an error.
const Program &Program::set(const char *name, int value) const {
    glUniform1i(place(name), value);
    return *this;
}

const Program &Program::set(const char *name, float value) const {
    glUniform1f(place(name), value);
    return *this;
}

const Program &Program::set(const char *name, float x, float y) const {
    glUniform2f(place(name), x, y);
    return *this;
}

const Program &Program::set(const char *name, float x, float y, float z) const {
    glUniform3f(place(name), x, y, z);
    return *this;
}

const Program &Program::set(const char *name, float x, float y, float z, float w) const {
    glUniform4f(place(name), x, y, z, w);
    return *this;
}

const Program &Program::set_pairs(const char *name, std::span<const float> values) const {
    // OpenGL counts pairs, not floats: six values make three pairs.
    glUniform2fv(place(name), GLsizei(values.size() / 2), values.data());
    return *this;
}

const Program &Program::set_quads(const char *name, std::span<const float> values) const {
    glUniform4fv(place(name), GLsizei(values.size() / 4), values.data());
    return *this;
}

const Program &Program::set_matrix(const char *name, const float (&rows)[9]) const {
    // GL_TRUE transposes, as the matrix comes row by row while OpenGL stores columns.
    glUniformMatrix3fv(place(name), 1, GL_TRUE, rows);
    return *this;
}

Texture::~Texture() {
    // Ids of 0, as in a texture that was never resized, are ignored by OpenGL.
    glDeleteFramebuffers(1, &frame_);
    glDeleteTextures(1, &id_);
}

void Texture::resize(int width, int height) {
    if (width == width_ && height == height_) return;
    GLint largest = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    // Thrown before anything is deleted, so the old picture and its size remain valid.
    if (std::max(width, height) > largest) throw GraphicsError("the photo is too large for the chip");
    // Storage from glTexStorage2D can't change its size, so a new size needs a new texture. The
    // framebuffer is kept and gets the new one attached.
    glDeleteTextures(1, &id_);
    glGenTextures(1, &id_);
    glBindTexture(GL_TEXTURE_2D, id_);
    glTexStorage2D(GL_TEXTURE_2D, 1, kind_ == grey ? GL_R8 : GL_RGBA8, width, height);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    // Grey textures repeat beyond their edges like tiles, while colour textures go on with their
    // last pixels.
    const GLint beyond = kind_ == grey ? GL_REPEAT : GL_CLAMP_TO_EDGE;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, beyond);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, beyond);
    if (!frame_) glGenFramebuffers(1, &frame_);
    glBindFramebuffer(GL_FRAMEBUFFER, frame_);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, id_, 0);
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
        // Forgets the size, so that a later call with the same one tries again instead of
        // returning early.
        width_ = height_ = 0;
        throw GraphicsError("the chip has no room for the photo");
    }
    width_ = width;
    height_ = height;
}

void Texture::write(const uint8_t *pixels) {
    glBindTexture(GL_TEXTURE_2D, id_);
    // Rows are packed without gaps. With the default alignment of 4, a grey row of 5 pixels would
    // be taken for 8 bytes.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, width_, height_, kind_ == grey ? GL_RED : GL_RGBA, GL_UNSIGNED_BYTE,
                    pixels);
}

void Texture::read(uint8_t *pixels) const {
    glBindFramebuffer(GL_FRAMEBUFFER, frame_);
    // Gives four bytes per pixel for grey textures too, so the buffer needs width times height
    // times 4 bytes.
    glReadPixels(0, 0, width_, height_, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
}

void Texture::draw_into() const {
    glBindFramebuffer(GL_FRAMEBUFFER, frame_);
    glViewport(0, 0, width_, height_);
}

void Texture::clear(float level) const {
    draw_into();
    glClearColor(level, level, level, level);
    glClear(GL_COLOR_BUFFER_BIT);
}

void Texture::show(const Program &program, const char *name, int unit) const {
    glActiveTexture(GLenum(GL_TEXTURE0 + unit));
    glBindTexture(GL_TEXTURE_2D, id_);
    // Goes back to unit 0, as resize and write bind to the active unit and would otherwise replace
    // the texture shown on this one.
    glActiveTexture(GL_TEXTURE0);
    program.set(name, unit);
}

void Texture::swap_red_and_blue() const {
    glBindTexture(GL_TEXTURE_2D, id_);
    // Affects sampling in shaders but not the stored bytes, so read() still returns them
    // unswapped. The setting belongs to the texture object and is lost when resize makes a new
    // one.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_R, GL_BLUE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_B, GL_RED);
}
