// Preloaded into a program, this shifts its wall clock by the seconds in the file that CLOCK_SHIFT_FILE
// names: eight bytes, which may change while it runs. Unlike libfaketime it gets along with the sanitizers.

#include <cstdint>
#include <cstdlib>
#include <ctime>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

namespace {

const volatile std::int64_t *shift = nullptr;
int (*systemClock)(clockid_t, timespec *) = nullptr;

__attribute__((constructor)) void attach()
{
    systemClock = reinterpret_cast<decltype(systemClock)>(dlsym(RTLD_NEXT, "clock_gettime"));
    const char *path = std::getenv("CLOCK_SHIFT_FILE");
    if (const int file = path ? open(path, O_RDONLY) : -1; file >= 0) {
        if (void *mapped = mmap(nullptr, sizeof *shift, PROT_READ, MAP_SHARED, file, 0); mapped != MAP_FAILED)
            shift = static_cast<const std::int64_t *>(mapped);
        close(file);
    }
}

} // namespace

extern "C" int clock_gettime(clockid_t clock, timespec *moment) noexcept
{
    const int result =
        systemClock ? systemClock(clock, moment) : int(syscall(SYS_clock_gettime, clock, moment));
    if (result == 0 && clock == CLOCK_REALTIME && shift)
        moment->tv_sec += *shift;
    return result;
}

extern "C" int gettimeofday(timeval *moment, void *) noexcept
{
    timespec fine{};
    const int result = clock_gettime(CLOCK_REALTIME, &fine);
    *moment = {fine.tv_sec, fine.tv_nsec / 1000};
    return result;
}
