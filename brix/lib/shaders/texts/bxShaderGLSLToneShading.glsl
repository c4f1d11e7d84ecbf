@place declarations
// Tone shading
uniform vec3 toneVector;
uniform vec4 warmColor;
uniform vec4 coldColor;

@place resultEffect
    // Tone shading
    float toneDiffuse = (dot(brixGradient.xyz, toneVector) + 1.) * 0.5;
    vec3 myWarm = warmColor.a * brixColor.xyz + warmColor.xyz;
    vec3 myCold = coldColor.a * brixColor.xyz + coldColor.xyz;
    vec3 toneShadingResult = mix(myCold, myWarm, toneDiffuse);
@if perTagShading
    toneShadingResult *= brixTagEffectWeight.z;
@end
    brixResult.xyz += toneShadingResult;
