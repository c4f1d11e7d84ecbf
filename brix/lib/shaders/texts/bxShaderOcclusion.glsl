@ For occlusion queries: is any of a box in view, or behind a depth-peel layer?

@place vertexShader
void main()
{
    gl_Position = ftransform();
}

@place fragmentShader
@if behindLayer
// Depth Peeling, do a second depth test with shadow hardware
uniform sampler2DShadow depthTexture;
uniform vec4 depthFactor;
@end

void main()
{
@if behindLayer
    vec4 myDepthCoord = gl_FragCoord * depthFactor;
    if (shadow2D(depthTexture, myDepthCoord.xyz).x < 0.5) discard;
@end
    gl_FragColor = vec4(1.);
}
