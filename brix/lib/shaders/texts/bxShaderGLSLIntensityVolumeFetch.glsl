@if cubic
@place declarations
uniform vec2 lu_bias;
uniform vec3 texSize;
uniform vec4 texSizeInv;
uniform sampler1D cubicFilterTexture;

// A B-spline through four texels is a weighted sum of two linear fetches: x and y are their offsets, z the first weight.
vec3 brixCubicKernel(float brixFraction)
{
    return texture1D(cubicFilterTexture, brixFraction * lu_bias.r + lu_bias.g).xyz;
}

float brixCubicAlongZ(vec3 brixPosition, vec3 brixKernel)
{
    return mix(texture3D(intensityTexture, brixPosition + texSizeInv.aab * brixKernel.y).x,
               texture3D(intensityTexture, brixPosition - texSizeInv.aab * brixKernel.x).x, brixKernel.z);
}

float brixCubicAlongYZ(vec3 brixPosition, vec3 brixKernel, vec3 brixKernelZ)
{
    return mix(brixCubicAlongZ(brixPosition + texSizeInv.aga * brixKernel.y, brixKernelZ),
               brixCubicAlongZ(brixPosition - texSizeInv.aga * brixKernel.x, brixKernelZ), brixKernel.z);
}
@end

@place classification
@if rgbaVolume
    brixColor = texture3D(intensityTexture, intensityPos);
    brixIndex.x = brixColor.a;
@else
@if cubic
    vec3 myFraction = fract(texSize * intensityPos - 0.5);
    vec3 x_ofs = brixCubicKernel(myFraction.x);
    vec3 y_ofs = brixCubicKernel(myFraction.y);
    vec3 z_ofs = brixCubicKernel(myFraction.z);
    brixIndex.xyz = vec3(mix(brixCubicAlongYZ(intensityPos + texSizeInv.raa * x_ofs.y, y_ofs, z_ofs),
                             brixCubicAlongYZ(intensityPos - texSizeInv.raa * x_ofs.x, y_ofs, z_ofs), x_ofs.z));
@else
    brixIndex = texture3D(intensityTexture, intensityPos);
@end
@end
