@ pow is undefined for a base of 0 with an exponent of 0, and for negative bases.

@place declarations
// Silhouette and boundary enhancement
uniform vec3 eyeVector;
uniform vec4 gradientParams;
uniform vec2 silhouetteParams;

@place resultEffect
    // Silhouette and boundary enhancement
    float enhancement = 1.;
@if boundary
    enhancement *= gradientParams.y * pow(max(brixGradient.a + gradientParams.a, 1e-30), gradientParams.z);
@end
@if silhouette
    enhancement *= silhouetteParams.x * pow(max(1. - abs(dot(brixGradient.xyz, eyeVector)), 1e-30), silhouetteParams.y);
@end
    enhancement += gradientParams.x;
@if perTagShading
    enhancement = mix(1., enhancement, brixTagEffectWeight.a);
@end
    brixResult.a = min(brixResult.a * enhancement, 1.);
