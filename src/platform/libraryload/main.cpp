// Loads the library that it is given, before the tester does. Success only says that the library leaves a
// program alive: what it lacks, the tester's own loader tells.
#include <cstdlib>
#include <dlfcn.h>

int main(int, char **arguments)
{
    ::dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL);
    std::_Exit(EXIT_SUCCESS);
}
