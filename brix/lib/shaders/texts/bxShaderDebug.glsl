@ Shows what the textures hold, and how much of a frame's time the fetches alone take.

@place debugShader
uniform sampler3D intensityTexture;
uniform sampler${tableDimension} lutTexture;
varying vec3 intensityTextureCoord;
@if readGradient
uniform sampler3D gradientTexture;
varying vec3 gradientTextureCoord;
@end

void main()
{
@if readGradient
    vec4 myGradientTex = texture3D(gradientTexture, gradientTextureCoord);
@else
    vec4 myGradientTex = vec4(1.);
@end
@if readTexture
    vec4 myIndex = texture3D(intensityTexture, intensityTextureCoord);
@if readTable
    gl_FragColor = myGradientTex * texture${tableDimension}(lutTexture, myIndex${tableSwizzle});
@else
    gl_FragColor = myIndex;
@end
@else
@if readGradient
    gl_FragColor = myGradientTex.aaaa;
@else
    gl_FragColor = vec4(1., 1., 1., .5);
@end
@end
}
