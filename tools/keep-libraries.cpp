// Part of every test program that runs with a sanitizer: libraries stay loaded until the process ends, so that reports
// can name them and the list of others' leaks can tell them.

extern "C" __attribute__((visibility("default"))) int dlclose(void*)
{
    return 0;
}
