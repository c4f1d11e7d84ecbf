#pragma once

#include "BrixlibExport.h"

#include <exception>

class BRIXLIB_EXPORT bxException : public std::exception
{
public:
    const char* what() const noexcept override { return "error in the large-volume renderer"; }
};

/// Thrown as a pointer to a new object, which the catcher deletes.
class BRIXLIB_EXPORT bxIllegalArgumentsException : public bxException
{
public:
    const char* what() const noexcept override { return "illegal arguments"; }
};

/// Thrown by value.
class BRIXLIB_EXPORT bxOutOfMemoryException : public bxException
{
public:
    const char* what() const noexcept override { return "out of memory"; }
};
