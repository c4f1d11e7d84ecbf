@ Runs on the far faces of a box and takes its samples where the slices of that box would lie, nearest first.

@place vertexBody
    // The far faces must survive the far plane, which the small factor moves away; the ray is cut below. At the near
    // plane they end, since beside the eye they would reach infinity.
    gl_Position.z = 1e-4 * (gl_Position.z + gl_Position.w) - gl_Position.w;

@place declarations
// The box, in voxels
uniform vec3 texMin;
uniform vec3 texMax;
// The plane of slice 0, the distance between slices and their number
uniform vec4 brixFirstSlice;
uniform float step;
uniform float brixSliceCount;
@if hasRayClipPlanes
uniform vec4 brixClipPlanes[${rayClipPlanes}];
@end
@if hasSceneDepth
uniform sampler2D brixSceneDepth;
uniform vec4 brixViewport;
@end

// Keeps those slices i of the range for which start + i * slope is not negative.
void brixCut(inout vec2 brixRange, float brixStart, float brixSlope)
{
    if (brixSlope > 1e-9) {
        brixRange.x = max(brixRange.x, -brixStart / brixSlope);
    } else if (brixSlope < -1e-9) {
        brixRange.y = min(brixRange.y, -brixStart / brixSlope);
    } else if (brixStart < -1e-3) {
        brixRange.y = -1.;
    }
}

float brixWindowDepth(vec2 brixClip)
{
    return gl_DepthRange.near + gl_DepthRange.diff * (0.5 + 0.5 * brixClip.x / brixClip.y);
}

@place loopBegin
    bool brixPerspective = gl_ProjectionMatrix[2].w != 0.;
    vec3 brixStride = brixPerspective ? voxelCoord - gl_ModelViewMatrixInverse[3].xyz : gl_ModelViewMatrixInverse[2].xyz;
    brixStride *= step / dot(brixStride, brixFirstSlice.xyz);
    // Along an axis, what is left of the other components is rounding, and must not cut the ray.
    brixStride *= vec3(greaterThan(abs(brixStride), vec3(1e-6 * step)));
    vec3 brixOrigin = voxelCoord + brixStride * ((brixFirstSlice.w - dot(voxelCoord, brixFirstSlice.xyz)) / step);
    vec4 brixClipOrigin = gl_ModelViewProjectionMatrix * vec4(brixOrigin, 1.);
    vec4 brixClipStride = gl_ModelViewProjectionMatrix * vec4(brixStride, 0.);

    vec2 brixRange = vec2(0., brixSliceCount);
    for (int brixAxis = 0; brixAxis < 3; brixAxis++) {
        brixCut(brixRange, brixOrigin[brixAxis] - texMin[brixAxis], brixStride[brixAxis]);
        brixCut(brixRange, texMax[brixAxis] - brixOrigin[brixAxis], -brixStride[brixAxis]);
    }
    brixCut(brixRange, brixClipOrigin.w + brixClipOrigin.z, brixClipStride.w + brixClipStride.z);
    brixCut(brixRange, brixClipOrigin.w - brixClipOrigin.z, brixClipStride.w - brixClipStride.z);
@if hasRayClipPlanes
    for (int brixPlane = 0; brixPlane < ${rayClipPlanes}; brixPlane++) {
        vec4 brixClip = brixClipPlanes[brixPlane];
        brixCut(brixRange, dot(brixClip.xyz, brixOrigin) - brixClip.w, dot(brixClip.xyz, brixStride));
    }
@end
@if hasSceneDepth
    // Up to the surface that the scene shows here.
    float brixSurface = texture2D(brixSceneDepth, (gl_FragCoord.xy - brixViewport.xy) / brixViewport.zw).x;
    vec2 brixBehind = vec2(-0.5, 0.5) * gl_DepthRange.diff + vec2(0., brixSurface - gl_DepthRange.far);
    brixCut(brixRange, dot(brixClipOrigin.zw, brixBehind), dot(brixClipStride.zw, brixBehind));
@end
    // A slice in the face between two boxes belongs to the farther one, however its place was rounded.
    brixRange = ceil(brixRange - 0.002);

    vec3 brixTextureOrigin = vec3(gl_TextureMatrix[${intensityUnit}] * vec4(brixOrigin, 1.));
    vec3 brixTextureStride = vec3(gl_TextureMatrix[${intensityUnit}] * vec4(brixStride, 0.));
@if useGradientTexture
    vec3 brixGradientOrigin = vec3(gl_TextureMatrix[${gradientUnit}] * vec4(brixOrigin, 1.));
    vec3 brixGradientStride = vec3(gl_TextureMatrix[${gradientUnit}] * vec4(brixStride, 0.));
@end
    vec4 brixTotal = vec4(0.);
    float brixNearest = -1.;
    for (float brixSlice = brixRange.x; brixSlice < brixRange.y; brixSlice += 1.) {
    vec4 brixVoxel = vec4(brixOrigin + brixSlice * brixStride, 1.);
    vec3 intensityPos = brixTextureOrigin + brixSlice * brixTextureStride;
    vec4 brixWindow = gl_FragCoord;
    brixWindow.z = brixWindowDepth(brixClipOrigin.zw + brixSlice * brixClipStride.zw);

@place loopEnd
@if blending
    if (brixResult.a <= 0.) continue;
    brixTotal += (1. - brixTotal.a) * brixResult;
@end
@if maximum
    brixTotal = max(brixTotal, brixResult);
@end
@if minimum
    brixTotal = brixNearest < 0. ? brixResult : min(brixTotal, brixResult);
@end
@if summing
    brixTotal += brixResult;
@end
    brixNearest = brixNearest < 0. ? brixSlice : brixNearest;
@if blending
    if (brixTotal.a > 0.998) break;
@end
    }
    if (brixNearest < 0.) discard;
    gl_FragColor = brixTotal;
    gl_FragDepth = brixWindowDepth(brixClipOrigin.zw + brixNearest * brixClipStride.zw);
