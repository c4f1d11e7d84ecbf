@place declarations
uniform sampler1D taggedObjectMaskTexture;
@if clipEffect
uniform vec4 clipPlane0;
@end

@if clipEffect
@place tagEffect
@if rayCasting
    if (dot(clipPlane0.xyz, brixVoxel.xyz) <= clipPlane0.w) {
@else
    if (dot(clipPlane0.xyz, voxelCoord) <= clipPlane0.w) {
@end
@if clipEffectAdds
        brixTagValue += float(${clipEffectValue});
@else
        brixTagValue = float(${clipEffectValue});
@end
    }
@end

@place tagWeights
@if constantTagWeights
    vec4 brixTagEffectWeight = vec4(${tagWeights});
@else
    vec4 brixTagEffectWeight = texture1D(taggedObjectMaskTexture, brixTagValue * 0.99609375 + 0.001953125);
@end
