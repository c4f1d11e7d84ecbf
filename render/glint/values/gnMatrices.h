#pragma once

#include "GlintExport.h"

/// Vectors and matrices as plain float arrays, and where lines meet triangles, quadrilaterals and boxes.
///
/// Points are rows and stand left of the matrix. OpenGL's matrices are therefore used as glGetFloatv gives them:
/// p * modelView * projection is p in clip coordinates, and the translation lies in row 3.
/// Corner k of a box has its x from bit 0 of k, its y from bit 1 and its z from bit 2.
class GLINT_EXPORT gnMatrices
{
public:
    static float gnUnitMatrix[4][4];

    // Vectors

    static void setVec3d(float v[3], float x, float y, float z);
    static void setVec4d(float v[4], float x, float y, float z, float w);
    static void copyVec3d(const float source[3], float target[3]);
    static void copyVec4d(const float source[4], float target[4]);
    static void multVector3d(float v[3], float factor);
    static void multVector4d(float v[4], float factor);
    static void addVector3d(float v[3], float summand);
    static void addVector4d(float v[4], float summand);
    static void addVectors3d(const float a[3], const float b[3], float out[3]);
    static void addVectors4d(const float a[4], const float b[4], float out[4]);
    static void subVectors3d(const float a[3], const float b[3], float out[3]);
    static void subVectors4d(const float a[4], const float b[4], float out[4]);
    static void multVectors3d(const float a[3], const float b[3], float out[3]);
    static void multVectors4d(const float a[4], const float b[4], float out[4]);
    static float vectorSquare3d(const float v[3]);
    static float vectorSquare4d(const float v[4]);
    static float scalarProduct3d(const float a[3], const float b[3]);
    static float scalarProduct4d(const float a[4], const float b[4]);
    static float vectorLength3d(const float v[3]);
    static float vectorLength3d(float x, float y, float z);
    static float vectorLength4d(const float v[4]);
    static float vectorLength4d(float x, float y, float z, float w);
    /// 0, and nothing changes, for a vector without length.
    static short normalizeVector3d(float v[3]);
    static short normalizeVector3d(float& x, float& y, float& z);
    static short normalizeVector4d(float v[4]);
    static short normalizeVector4d(float& x, float& y, float& z, float& w);
    static float pointPointDist3d(const float a[3], const float b[3]);
    static float pointPointDist3d(float ax, float ay, float az, float bx, float by, float bz);
    static float pointPointDist4d(const float a[4], const float b[4]);
    static float pointPointDist4d(float ax, float ay, float az, float aw, float bx, float by, float bz, float bw);
    static void cross(const float a[3], const float b[3], float out[3]);
    /// Divides by w. The tested form gives 0 and changes nothing when w is 0.
    static void unscale4dPoint(float p[4]);
    static short unscale4dPointTested(float p[4]);
    static void print3dVector(const float v[3]);
    static void print4dVector(const float v[4]);

    // Matrices

    static void copy3dMatrix(const float source[3][3], float target[3][3]);
    static void copy4dMatrix(const float source[4][4], float target[4][4]);
    static void transpone3dMatrix(float m[3][3]);
    static void transpone4dMatrix(float m[4][4]);
    /// Mode 0 adds to row 3, mode 1 to column 3; any other ends the process.
    static void translate4dMatrix(float x, float y, float z, float m[4][4], int mode);
    static void pMultMat3d(const float p[3], const float m[3][3], float out[3]);
    static void pMultMat3d(float x, float y, float z, const float m[3][3], float out[3]);
    static void pMultMat4d(const float p[4], const float m[4][4], float out[4]);
    static void pMultMat4d(float x, float y, float z, float w, const float m[4][4], float out[4]);
    static void matMultP3d(const float m[3][3], const float p[3], float out[3]);
    static void matMultP4d(const float m[4][4], const float p[4], float out[4]);
    /// out is neither a nor b.
    static void matrixMult3d(const float a[3][3], const float b[3][3], float out[3][3]);
    static void matrixMult4d(const float a[4][4], const float b[4][4], float out[4][4]);
    /// 0, and out stays, when the determinant is exactly 0.
    static short invert2dMatrix(const float m[2][2], float out[2][2]);
    static short invert3dMatrix(const float m[3][3], float out[3][3]);
    static short invert4dMatrix(const float m[4][4], float out[4][4]);
    /// Solves x * m = b; 0, and x stays, when m is singular.
    static short solve2dEquationArray(const float m[2][2], const float b[2], float x[2]);
    static short solve3dEquationArray(const float m[3][3], const float b[3], float x[3]);
    static short solve4dEquationArray(const float m[4][4], const float b[4], float x[4]);
    static void print3dMatrix(const float m[3][3]);
    static void print4dMatrix(const float m[4][4]);

    // Distances and intersections

    static float computePointToLineDistance(const float linePoint[3], const float lineDir[3], const float point[3]);
    static double computePointToLineDistance(
        double lineX, double lineY, double lineZ, double dirX, double dirY, double dirZ, double x, double y, double z);
    /// The lines p1 + s * d1 and p2 + t * d2. Gives 1 with their nearest points and a signed distance, 3 for parallel
    /// lines, 2 when a direction has no length, and 0 when nothing could be computed.
    static short computeLineLineDistance(
        const float p1[3], const float d1[3], const float p2[3], const float d2[3], float& s, float& t, float& dist);
    /// 1: the line passes through the triangle at hit. 2: it meets its plane at hit, outside. 3: it lies in the plane
    /// and touches an edge. 4: it lies in the plane beside the edges. 5: triangle or line is degenerate. 0: parallel.
    static short computeTriangleIntersection(const float p[3], const float dir[3], const float tri[3][3], float hit[3]);
    /// The same for a quadrilateral.
    static short computePlaneIntersection(const float p[3], const float dir[3], const float quad[4][3], float hit[3]);
    /// The two points and faces where the line passes through the box. Faces 0 to 5 are those of least and greatest
    /// z, least and greatest y, greatest and least x.
    static short computeBoxIntersection(
        const float p[3], const float dir[3], const float corners[8][3], float out[6], short faces[2]);
    /// The line through p along z; dz leads from p to the hit. Edges count when inclusive.
    static short computeZlineTriIntersection(const float p[3], const float tri[3][3], float& dz, short inclusive);
    static short computeZlineQuadIntersection(const float p[3], const float quad[4][3], float& dz, short inclusive);
    /// 1 when two faces are hit, or with needOne a single one.
    static short computeZlineBoxIntersection(
        const float p[3], const float corners[8][3], float dz[2], short faces[2], short needOne);
};
