#include <dlfcn.h>

// What the address sanitizer asks each program for before it reads ASAN_OPTIONS. Its own look at the thread-local
// storage of libraries loaded at run time misreads one block in 128, and the leak check at the end of the program then
// crashes. Leaks are found as well without it.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }

// GL unloads its driver before leaks are looked for. What newer ones keep would be nobody's, and so look like ours.
[[maybe_unused]] static void* const driver = dlopen("libGLX_mesa.so.0", RTLD_LAZY | RTLD_NODELETE);
