#pragma once

void printUsage(const char* program);
