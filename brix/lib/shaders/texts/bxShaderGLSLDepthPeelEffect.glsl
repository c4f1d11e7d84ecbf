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
@else
    vec4 myDepthCoord = gl_FragCoord * depthFactor;
@end
    if (shadow2D(depthTexture, myDepthCoord.xyz).x < 0.5) ${drop};
    if (shadow2D(brixNextDepthTexture, myDepthCoord.xyz).x >= 0.5) ${drop};

@if depthTag
@place tagEffect
    brixTagValue += depthFactor.a;
@end

@if depthColor
@place colorEffect
    brixShare *= depthColor;
@end
