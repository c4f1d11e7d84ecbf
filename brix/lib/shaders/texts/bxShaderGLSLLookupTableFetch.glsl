@place classification
@if tableHasRows
    brixIndex.y = brixTagValue * float(${rowScale}) + float(${rowOffset});
@end
    brixIndex.x = brixIndex.x * float(${indexScale}) + float(${indexOffset});
@if rgbaVolume
    brixColor.a = texture${tableDimension}(lutTexture, brixIndex${tableSwizzle}).a;
@else
    brixColor = texture${tableDimension}(lutTexture, brixIndex${tableSwizzle});
@end
