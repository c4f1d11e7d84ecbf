@place declarations
// Depth Peel Layer parameters
uniform sampler2DShadow depthTexture;
uniform sampler2DShadow brixNextDepthTexture;
uniform vec4 depthFactor;
uniform vec4 depthColor;

@place selection
    // Depth Peeling, do a second depth test with shadow hardware
@if rayCasting
    vec4 myDepthCoord = brixWindow * depthFactor;
    if (shadow2D(depthTexture, myDepthCoord.xyz).x < 0.5) continue;
    if (shadow2D(brixNextDepthTexture, myDepthCoord.xyz).x >= 0.5) continue;
@else
    vec4 myDepthCoord = gl_FragCoord * depthFactor;
    if (shadow2D(depthTexture, myDepthCoord.xyz).x < 0.5) discard;
    if (shadow2D(brixNextDepthTexture, myDepthCoord.xyz).x >= 0.5) discard;
@end

@if depthTag
@place tagEffect
    brixTagValue += depthFactor.a;
@end

@if depthColor
@place colorEffect
    brixColor *= depthColor;
@end
