@place classification
@if tableHasRows
    brixIndex.y = brixTagValue * float(${rowScale}) + float(${rowOffset});
@end
    brixIndex.x = brixIndex.x * float(${indexScale}) + float(${indexOffset});
@if rgbaVolume
    brixColor.a = texture${tableDimension}(lutTexture, brixIndex${tableSwizzle}).a;
@else
@if !looksUpMaximum
    brixColor = texture${tableDimension}(lutTexture, brixIndex${tableSwizzle});
@else
    // In this table the greatest value has the greatest colour: the ray collects places in the table.
    brixColor = vec4(brixIndex.x > brixLastHidden ? brixIndex.x : 0.);

@place declarations
uniform float brixLastHidden;

@place rayColor
    brixTotal = texture1D(lutTexture, brixTotal.x);
@end
@end
