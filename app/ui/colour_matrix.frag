#version 440

layout(location = 0) in vec2 qt_TexCoord0;
layout(location = 0) out vec4 fragColor;
layout(std140, binding = 0) uniform buf {
    mat4 qt_Matrix;
    float qt_Opacity;
    mat4 matrix;
    vec4 offset;
};
layout(binding = 1) uniform sampler2D source;

void main() {
    vec4 c = texture(source, qt_TexCoord0); // its colours are multiplied by alpha
    vec3 rgb = clamp((matrix * vec4(c.rgb / max(c.a, 0.001), 1.0)).rgb + offset.rgb, 0.0, 1.0);
    fragColor = vec4(rgb * c.a, c.a) * qt_Opacity;
}
