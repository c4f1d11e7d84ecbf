@ The second step of a maximum projection: each pixel's greatest place in the table gets its colour.

@place vertexShader
void main()
{
    gl_Position = gl_Vertex;
}

@place fragmentShader
uniform sampler1D lutTexture;
// Where no place was found it is -1.
uniform sampler2D brixPlaces;
uniform vec4 brixScaleAndOffset;

void main()
{
    float brixPlace = texture2D(brixPlaces, gl_FragCoord.xy * brixScaleAndOffset.xy + brixScaleAndOffset.zw).x;
    if (brixPlace < 0.) discard;
    gl_FragColor = texture1D(lutTexture, brixPlace);
    if (gl_FragColor.rgb == vec3(0.)) discard;
}
