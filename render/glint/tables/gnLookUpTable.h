/*
 * Ties a table's width to its type: each class passes a constant to the base constructor and adds
 * no state, so 8 bits give 256 entries, 12 give 4096, and code written for gnLookUpCore takes them
 * all.
 */
#pragma once

#include "gnLookUpCore.h"

// Tables whose type tells their width.

class GLINT_EXPORT gnLookUpTable : public gnLookUpCore
{
public:
    explicit gnLookUpTable(unsigned id = 0) : gnLookUpCore(id, 8) {}
};

class GLINT_EXPORT gnLookUpTable9 : public gnLookUpCore
{
public:
    explicit gnLookUpTable9(unsigned id = 0) : gnLookUpCore(id, 9) {}
};

class GLINT_EXPORT gnLookUpTable10 : public gnLookUpCore
{
public:
    explicit gnLookUpTable10(unsigned id = 0) : gnLookUpCore(id, 10) {}
};

class GLINT_EXPORT gnLookUpTable12 : public gnLookUpCore
{
public:
    explicit gnLookUpTable12(unsigned id = 0) : gnLookUpCore(id, 12) {}
};

class GLINT_EXPORT gnLookUpTable16 : public gnLookUpCore
{
public:
    explicit gnLookUpTable16(unsigned id = 0) : gnLookUpCore(id, 16) {}
};
