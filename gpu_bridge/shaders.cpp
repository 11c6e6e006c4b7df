/*
 * Keeps the GLSL sources of the chain as strings and pairs each fragment shader with the vertex
 * shader that feeds it. Work on one face is drawn through `tilted`, in the face's own axes, and
 * work on a whole picture through `upright`, while `shape_faces` bends the places from which the
 * picture is read. `find_skin` writes colour times mask and keeps the mask in alpha;
 * `retouch_skin` divides by alpha again, so any step between them has to treat all four channels
 * alike.
 */
#include "gpu_bridge/shaders.h"

// Has to open each source, since `#version` must come before anything else. The weights of `light`
// add up to 1, so a grey of 0.5 has the brightness 0.5.
#define HEAD                                                                                                           \
    "#version 310 es\n"                                                                                                \
    "precision highp float;\n"                                                                                         \
    "float light(vec3 c) { return dot(c, vec3(0.2126, 0.7152, 0.0722)); }\n"

namespace {

// Turns pixels into the range from -1 to 1: in a width of 600, 0 becomes -1, 300 becomes 0 and 600
// becomes 1. Row 0 lands at -1, the target's first row, so nothing is flipped.
constexpr char upright[] = HEAD R"(
uniform vec2 size;
in vec2 at;
void main() { gl_Position = vec4(at / size * 2.0 - 1.0, 0, 1); }
)";

// A rectangle that is tilted like a face. `place` tells pixels from its middle.
constexpr char tilted[] = HEAD R"(
uniform vec2 size, middle, right;
uniform vec4 extent;
uniform vec2 cheeks[6];
uniform sampler2D picture;
out vec2 place;
flat out vec3 typical;
void main() {
    place = mix(extent.xy, extent.zw, vec2(gl_VertexID & 1, gl_VertexID >> 1));
    vec2 at = middle + place.x * right + place.y * vec2(-right.y, right.x);
    gl_Position = vec4(at / size * 2.0 - 1.0, 0, 1);
    typical = vec3(0);
    for (int i = 0; i < 6; ++i) typical += textureLod(picture, cheeks[i] / size, 0.0).rgb / 6.0;
}
)";

// Each new pixel is the mean of 4 × 4 old ones, read in four steps. Pixel 3 has its middle at 14
// and reads at 13 and 15, on the borders between old pixels, where linear filtering gives the mean
// of the neighbours. With nearest filtering most of the old pixels would be left out.
constexpr char shrink_colours[] = HEAD R"(
uniform sampler2D picture;
out vec4 colour;
void main() {
    vec2 pixel = 1.0 / vec2(textureSize(picture, 0)), middle = floor(gl_FragCoord.xy) * 4.0 + 2.0;
    vec4 sum = vec4(0);
    for (int i = 0; i < 4; ++i) sum += texture(picture, (middle + vec2(i & 1, i >> 1) * 2.0 - 1.0) * pixel);
    colour = sum * 0.25;
}
)";

// Colours are compared without their brightness, so that the shaded half of a face counts as well.
constexpr char find_skin[] = HEAD R"(
uniform sampler2D picture;
uniform vec2 face; // width and height
in vec2 place;
flat in vec3 typical;
out vec4 colour;
vec2 hue(vec3 c) { return vec2(c.r - c.g, 0.8 * (c.g - c.b)) / max(light(c), 0.02); }
void main() {
    vec3 c = texelFetch(picture, ivec2(gl_FragCoord.xy), 0).rgb;
    float down = place.y / face.y + 0.5;
    float reach = (0.54 + 0.45 * smoothstep(0.83, 1.4, down)) * face.x;
    float skin = smoothstep(-0.28, -0.06, down) * (1.0 - smoothstep(0.95, 1.85, down))
               * (1.0 - smoothstep(0.76, 1.0, abs(place.x) / reach))
               * (1.0 - smoothstep(0.16, 0.36, distance(hue(c), hue(typical))))
               * smoothstep(0.35, 0.6, light(c) / max(light(typical), 0.02));
    colour = vec4(c * skin, skin);
}
)";

// `dot(at, at)` is the squared distance, so the factor is 0 inside the feature and reaches 1 at
// 1.5 times its size: half a width of 30 fades from 30 to 45. The rectangle must reach that far,
// or its edge would show.
constexpr char cut_feature[] = HEAD R"(
uniform vec2 face; // half the feature's width and height
in vec2 place;
out vec4 colour;
void main() {
    vec2 at = place / face;
    colour = vec4(smoothstep(1.0, 2.25, dot(at, at)));
}
)";

// Blurs along one direction. `taps` counts the middle too and may be 8 at most; the other weights
// are used twice, so the first plus twice the rest must be 1 to keep the brightness.
constexpr char blur_colours[] = HEAD R"(
uniform sampler2D picture;
uniform vec2 direction;
uniform int taps;
uniform vec2 places[8]; // distance and weight
out vec4 colour;
void main() {
    vec2 pixel = 1.0 / vec2(textureSize(picture, 0)), at = gl_FragCoord.xy * pixel;
    colour = texture(picture, at) * places[0].y;
    for (int i = 1; i < taps; ++i) {
        vec2 away = direction * pixel * places[i].x;
        colour += (texture(picture, at + away) + texture(picture, at - away)) * places[i].y;
    }
}
)";

// Where the colour of each place comes from. Distances fade, never pictures: nothing is seen twice.
constexpr char shape_faces[] = HEAD R"(
uniform vec2 size;
uniform int faces;
uniform vec4 frames[10]; // middle, right
uniform vec4 sizes[10];  // width, height, cheeks and chin below the middle
uniform vec4 eyes[20];   // middle, half the width
uniform vec4 shrinking;  // of width, chin, head and eyes
in vec2 at;
out vec2 from;
void main() {
    gl_Position = vec4(at / size * 2.0 - 1.0, 0, 1);
    from = at;
    vec2 border = min(at, size - at);
    for (int i = 0; i < faces; ++i) {
        vec2 right = frames[i].zw, away = at - frames[i].xy;
        vec2 place = vec2(dot(away, right), dot(away, vec2(-right.y, right.x)));
        float held = clamp(min(border.x, border.y) / (0.12 * sizes[i].x), 0.0, 1.0);
        float near = held * (1.0 - smoothstep(0.5, 0.9, length(place / sizes[i].xy)));
        if (near > 0.0) {
            float chin = shrinking.y * smoothstep(sizes[i].z, sizes[i].w, place.y);
            vec2 wider = 1.0 / ((1.0 - vec2(shrinking.x, 0)) * (1.0 - vec2(chin, 0)) * (1.0 - shrinking.z)) - 1.0;
            vec2 moved = place * wider * near;
            from += moved.x * right + moved.y * vec2(-right.y, right.x);
        }
        for (int e = 2 * i; e < 2 * i + 2; ++e) {
            vec2 off = at - eyes[e].xy;
            from -= off * (1.0 - 1.0 / (1.0 + shrinking.w)) * held * (1.0 - smoothstep(1.2, 2.4, length(off) / eyes[e].z));
        }
    }
}
)";

// The blurred skin holds skin only, so neither hair nor background shine into its edges. Strong differences are a
// face's own and stay.
constexpr char retouch_skin[] = HEAD R"(
uniform sampler2D picture, skin, open;
uniform vec2 size, skin_size;
uniform float smoothing;
uniform vec4 tone; // brightness = light * x + y; saturation
in vec2 from;
out vec4 colour;
void main() {
    vec3 c = texture(picture, from / size).rgb;
    vec4 around = texture(skin, from / skin_size);
    if (around.a > 0.004) {
        vec3 soft = around.rgb / around.a;
        float usual = light(soft);
        c += (soft - c) * smoothing * around.a * texture(open, from / skin_size).r * (1.0 - smoothstep(0.04, 0.14, abs(light(c) - usual)));
        // Light skin gains less, so that nothing blows out, and hair over the skin stays dark.
        float l = light(c), share = around.a * smoothstep(0.3, 0.8, l / max(usual, 0.02));
        float more = max(l * tone.x + tone.y - l, 0.0) * share;
        c *= (l + more) / ((1.0 + more) * max(l, 0.004));
        c = mix(vec3(light(c)), c, 1.0 + tone.z * share);
    }
    colour = vec4(c, 1);
}
)";

// The grain's texture holds a place for each pixel, again and again.
constexpr char finish_photo[] = HEAD R"(
uniform sampler2D picture, noise;
uniform float sharpness, grain;
uniform mat3 mixing;
uniform vec3 offset;
out vec4 colour;
vec3 at(ivec2 place) { return texelFetch(picture, place, 0).rgb; }
void main() {
    ivec2 place = ivec2(gl_FragCoord.xy), low = max(place - 1, 0), high = min(place + 1, textureSize(picture, 0) - 1);
    vec3 c = at(place);
    vec3 around = at(ivec2(low.x, place.y)) + at(ivec2(high.x, place.y)) + at(ivec2(place.x, low.y))
                + at(ivec2(place.x, high.y));
    c += sharpness * light(c - 0.25 * around);
    c = clamp(mixing * c + offset, 0.0, 1.0);
    c += grain * (texelFetch(noise, place & (textureSize(noise, 0) - 1), 0).r - 0.5) * c * (1.0 - c);
    colour = vec4(c.bgr, 1);
}
)";

} // namespace

const shaders::Source shaders::shrink{upright, shrink_colours};
// With a face 300 wide, `reach` is 162 at the cheeks: skin counts fully up to 123 pixels from the
// middle line and not at all from 162.
const shaders::Source shaders::skin{tilted, find_skin};
// `cut_feature` leaves `typical` unread, which linking allows.
const shaders::Source shaders::cut{tilted, cut_feature};
const shaders::Source shaders::blur{upright, blur_colours};
// `from` is computed at the corners and interpolated between them, so the mesh must be fine enough
// to bend. It points to the source: to make a face 3 % narrower, a place 100 pixels beside the
// middle reads at about 103.
const shaders::Source shaders::face{shape_faces, retouch_skin};
// The mask `& (size - 1)` repeats the noise only if its sides are powers of two: with 256, pixel
// 300 reads 44. The factor `c * (1 - c)` keeps grain out of pure black and white.
const shaders::Source shaders::finish{upright, finish_photo};
