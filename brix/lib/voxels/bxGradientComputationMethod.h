/*
 * Names the methods that a gradient job can ask for.
 */
#pragma once

enum bxGradientComputationMethod {
    GradientMethodSobel = 0,
    GradientMethodCentralDifferences = 1,
    GradientMethodForwardDifferences = 2
};
