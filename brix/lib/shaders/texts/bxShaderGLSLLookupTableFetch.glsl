@if findsGreatestPlace
@place declarations
// Up to there the table is black.
uniform float brixLastBlack;
@end

@place classification
@if tableHasRows
    brixIndex.y = min(brixTagValue * float(${rowScale}) + float(${rowOffset}), float(${lastRow}));
@end
    brixIndex.x = brixIndex.x * float(${indexScale}) + float(${indexOffset});
@if findsGreatestPlace
    if (brixIndex.x <= brixLastBlack) discard;
    brixColor = vec4(max(brixIndex.x, 0.));
@else
@if rgbaVolume
    brixColor.a = texture${tableDimension}(lutTexture, brixIndex${tableSwizzle}).a;
@else
    brixColor = texture${tableDimension}(lutTexture, brixIndex${tableSwizzle});
@end
@end
