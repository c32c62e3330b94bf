// Loads the library that it is given, before the tester does. Success only says that the library leaves a
// program alive: what it lacks, the tester's own loader tells.
#include <cstdlib>
#include <dlfcn.h>

int main(int, char **arguments)
{
    std::atexit([] { std::_Exit(EXIT_FAILURE); }); // one that ends its program would end the tester, too
    ::dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL);
    std::_Exit(EXIT_SUCCESS);
}
