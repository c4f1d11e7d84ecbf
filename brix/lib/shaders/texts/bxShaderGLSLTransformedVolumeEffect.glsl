@ The position in a volume with a matrix of its own. The piece for secondary volumes follows and fetches there.

@if rayCasting
@place declarations
uniform mat4 ${name}Transform;
@place otherVolumes
    vec3 ${name}Position = vec3(${name}Transform * brixVoxel);
@else
@place vertexDeclarations
varying vec3 ${name}Position;
uniform mat4 ${name}Transform;
@place vertexBody
    ${name}Position = vec3(${name}Transform * gl_Vertex);
@place declarations
varying vec3 ${name}Position;
@end
