// Keeps what lies behind the layer before. Lighting has been done by the fixed function.
uniform sampler2D previousDepth;
uniform vec2 pixelScale;
uniform bool isFirst;

void main()
{
    // The margin covers the rounding of the stored depth to 24 bits.
    if (!isFirst && gl_FragCoord.z <= texture2D(previousDepth, gl_FragCoord.xy * pixelScale).r + 2.4e-7) {
        discard;
    }
    gl_FragColor = gl_Color;
}
