@if useGradientTexture
@place vertexDeclarations
varying vec3 gradientTextureCoord;
@place vertexBody
    gradientTextureCoord = vec3(gl_TextureMatrix[${gradientUnit}] * gl_Vertex);
@end

@place declarations
@if useGradientTexture
uniform sampler3D gradientTexture;
varying vec3 gradientTextureCoord;
@else
uniform vec4 gradientOffset;
// From slopes per voxel to the world's proportions
uniform vec3 slopeScale;

float brixBrightness(vec3 brixPosition)
{
@if rgbaVolume
    return dot(texture3D(intensityTexture, brixPosition).rgb, vec3(1. / 3.));
@else
    return texture3D(intensityTexture, brixPosition).r;
@end
}
@end

@place gradient
@if useGradientTexture
    // precalculated gradient from texture
@if rayCasting
    brixGradient = texture3D(gradientTexture, brixGradientOrigin + brixSlice * brixGradientStride);
@else
    brixGradient = texture3D(gradientTexture, gradientTextureCoord);
@end
    brixGradient.xyz = brixGradient.xyz * 2. - 1.;
@else
    // On-the-fly gradient
    brixGradient.x = brixBrightness(intensityPos + gradientOffset.raa) - brixBrightness(intensityPos - gradientOffset.raa);
    brixGradient.y = brixBrightness(intensityPos + gradientOffset.aga) - brixBrightness(intensityPos - gradientOffset.aga);
    brixGradient.z = brixBrightness(intensityPos + gradientOffset.aab) - brixBrightness(intensityPos - gradientOffset.aab);
    brixGradient.xyz *= slopeScale;
    brixGradient.w = 0.5 * length(brixGradient.xyz);
@end
    float mySquaredLength = dot(brixGradient.xyz, brixGradient.xyz);
    brixGradient.xyz *= mySquaredLength > ${squaredGradientNoise} ? inversesqrt(mySquaredLength) : 0.;
