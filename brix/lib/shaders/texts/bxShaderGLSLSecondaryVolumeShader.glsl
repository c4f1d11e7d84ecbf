@ A further volume: its colour at the sample is combined with the result so far.

@place samplers
uniform sampler3D ${name};

@place otherVolumes
    vec4 ${name}Color = texture3D(${name}, ${position});
@if hasTable
@if hasColors
    vec4 ${name}Index = vec4(${name}Color.a, 0., 0., 0.);
@else
    vec4 ${name}Index = ${name}Color;
@end
    ${name}Index.x = ${name}Index.x * float(${indexScale}) + float(${indexOffset});
@if hasColors
    ${name}Color.a = texture${tableDimension}(${table}, ${name}Index${tableSwizzle}).a;
@else
    ${name}Color = texture${tableDimension}(${table}, ${name}Index${tableSwizzle});
@end
@end
@if combineBlend
    float ${name}PrevAlpha = (1. - brixResult.a) * ${name}Color.a;
    brixResult.rgb += ${name}PrevAlpha * min(${name}Color.rgb, 1.);
    brixResult.a += ${name}PrevAlpha;
@end
@if blending
    ${name}Color.rgb *= ${name}Color.a;
@end
@if combineAdd
    brixResult += ${name}Color;
@end
@if combineMax
    brixResult = max(brixResult, ${name}Color);
@end
