@ The program of the illuminated mode. The other files are its pieces: each writes into the places that are inserted
@ here. bxShaderCodeStreams.h explains the lines that begin with an at sign.
@
@ Users copy the finished text as the start of shaders of their own, so its names are part of the interface.

@place vertexShader
@insert customParameters
varying vec3 intensityTextureCoord;
@if hasVoxelCoord
varying vec3 voxelCoord;
@end
@insert vertexDeclarations

void main()
{
    gl_ClipVertex = gl_ModelViewMatrix * gl_Vertex;
    gl_Position = ftransform();
    intensityTextureCoord = vec3(gl_TextureMatrix[${intensityUnit}] * gl_Vertex);
@if hasVoxelCoord
    voxelCoord = vec3(gl_Vertex);
@end
@ May use gl_Vertex, which is in voxels.
@insert vertexBody
}

@place fragmentShader
@insert customParameters
uniform sampler3D intensityTexture;
@if hasTagUnit
uniform sampler3D tagTexture;
@end
@insert samplers
varying vec3 intensityTextureCoord;
@if hasVoxelCoord
varying vec3 voxelCoord;
@end
@if useGradients
uniform vec4 material;
@end
@insert declarations

void main()
{
@if rayCasting
@ Opens the loop over the samples. Must set intensityPos, brixVoxel (in voxels) and brixWindow (as gl_FragCoord).
@insert loopBegin
@else
    vec3 intensityPos = intensityTextureCoord;
@end
@ May drop the sample.
@insert selection
@if useGradients
    vec4 brixGradient;
@ Must set brixGradient: xyz has the length 1 or 0, w is the magnitude.
@insert gradient
@end
    float brixTagValue = 0.;
@if useTagVolume
    brixTagValue = texture3D(tagTexture, intensityPos).x;
@end
@ May change brixTagValue, which is the tag / 255.
@insert tagEffect
@ With per-tag shading must declare brixTagEffectWeight: light 0, light 1, tone shading, enhancement.
@insert tagWeights
    vec4 brixIndex = vec4(0.);
    vec4 brixColor;
@ Must set brixColor, not multiplied by its alpha.
@insert classification
@if modifiesColor
    vec4 brixShare = vec4(1.);
@ May change brixShare, the factors of the colour.
@insert colorEffect
    // Without any opacity the sample is not there, whatever the blend mode.
    brixColor *= brixShare.a > 0. ? brixShare : vec4(0.);
@end
    vec4 brixResult = brixColor;
@if useGradients
    // ambient light
    brixResult.xyz *= material.y;
@ May read brixGradient and brixColor and change brixResult.
@insert resultEffect
@end
@if blending
    brixResult.rgb *= brixResult.a;
@end
@ May combine other volumes into brixResult.
@insert otherVolumes
    brixResult = min(brixResult, 1.);
@if hidesAmongOthers
    if (brixShare.a <= 0. && brixResult == vec4(0.)) ${drop};
@end
@ What changes no pixel must not hide what lies behind it either.
@if onlyBrightens
    if (max(brixResult.r, max(brixResult.g, brixResult.b)) <= 0.) ${drop};
@end
@if minimum
    if (min(brixResult.r, min(brixResult.g, brixResult.b)) >= 1.) ${drop};
@end
@if rayCasting
@ Collects brixResult, closes the loop and must set gl_FragColor.
@insert loopEnd
@else
    gl_FragColor = brixResult;
@end
}
