@ Classifies the eight voxels around the sample and interpolates their colours.

@place declarations
uniform vec3 texSize;

vec4 brixClassify(vec3 brixTexel)
{
    float brixValue = texture3D(intensityTexture, brixTexel / texSize).x;
    return texture1D(lutTexture, brixValue * float(${indexScale}) + float(${indexOffset}));
}

vec4 brixClassifySquare(vec3 brixTexel, vec2 brixFraction)
{
    vec4 brixLow = mix(brixClassify(brixTexel), brixClassify(brixTexel + vec3(1., 0., 0.)), brixFraction.x);
    vec4 brixHigh = mix(brixClassify(brixTexel + vec3(0., 1., 0.)), brixClassify(brixTexel + vec3(1., 1., 0.)), brixFraction.x);
    return mix(brixLow, brixHigh, brixFraction.y);
}

@place classification
    vec3 myTexel = floor(intensityPos * texSize - 0.5) + 0.5;
    vec3 myFraction = intensityPos * texSize - myTexel;
    brixColor = mix(brixClassifySquare(myTexel, myFraction.xy),
                    brixClassifySquare(myTexel + vec3(0., 0., 1.), myFraction.xy), myFraction.z);
