@place vertexDeclarations
varying vec3 maskTextureCoord;

@place vertexBody
    maskTextureCoord = vec3(gl_TextureMatrix[${maskUnit}] * gl_Vertex);

@place declarations
// Mask parameters
uniform sampler3D maskTexture;
uniform vec4 maskOutsideColor;
uniform vec4 maskInsideColor;
uniform float maskInsideTag;
uniform float maskOutsideTag;
varying vec3 maskTextureCoord;

@place selection
    // Mask texture access
@if rayCasting
    float myMaskValue = texture3D(maskTexture, vec3(gl_TextureMatrix[${maskUnit}] * brixVoxel)).x;
@else
    float myMaskValue = texture3D(maskTexture, maskTextureCoord).x;
@end
@if binaryMask
    myMaskValue = myMaskValue < float(${maskThreshold}) ? 0. : 1.;
@end
@if maskColor
    vec4 myMaskColor = mix(maskOutsideColor, maskInsideColor, myMaskValue);
@if !otherVolumes
    if (myMaskColor.a <= 0.) ${drop};
@end
@end

@if maskTag
@place tagEffect
    brixTagValue += mix(maskOutsideTag, maskInsideTag, myMaskValue);
@end

@if maskColor
@place colorEffect
    brixShare *= myMaskColor;
@end
