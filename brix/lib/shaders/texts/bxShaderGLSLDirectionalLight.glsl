@place declarations
// Directional light ${light}
uniform vec3 lightVector${light};
uniform vec3 halfVector${light};
uniform vec4 lightColor${light};

@place resultEffect
    // Directional light ${light}
    vec3 brixLight${light} = max(dot(brixGradient.xyz, lightVector${light}), 0.) * brixColor.xyz * lightColor${light}.xyz;
@if specular
    brixLight${light} += lightColor${light}.a * pow(max(dot(brixGradient.xyz, halfVector${light}), 1e-30), material.a);
@end
@if perTagShading
    brixLight${light} *= brixTagEffectWeight.${lightWeight};
@end
    brixResult.xyz += brixLight${light};
