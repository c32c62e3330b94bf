/*
 * Prints and judges the figures of the benchmarks, and counts a thread's requests for memory. Its
 * own malloc, calloc and realloc raise the count and pass the call on to glibc's functions.
 */
#include "benchmarks/figures.h"

#include <gtest/gtest.h>

#include <cstdio>

namespace {

// One count for each thread, so that malloc needs no lock and the requests of other threads don't
// show.
thread_local std::int64_t allocationCount = 0;

} // namespace

// Qt's containers go to malloc directly, so counting in operator new would miss them.
extern "C" {
void *__libc_malloc(std::size_t size);
void *__libc_calloc(std::size_t count, std::size_t size);
void *__libc_realloc(void *memory, std::size_t size);

void *malloc(std::size_t size) noexcept
{
    ++allocationCount;
    return __libc_malloc(size);
}

void *calloc(std::size_t count, std::size_t size) noexcept
{
    ++allocationCount;
    return __libc_calloc(count, size);
}

void *realloc(void *memory, std::size_t size) noexcept
{
    ++allocationCount;
    return __libc_realloc(memory, size);
}
}

namespace bench {

void report(const char *name, double measured, double goal, const char *unit)
{
    // A NaN compares as false and so counts as missed.
    const bool holds = measured <= goal;
    std::printf("figure: %-62s %9.3g %-6s goal %6g %-6s %s\n", name, measured, unit, goal, unit,
                holds ? "holds" : "MISSED");
    EXPECT_TRUE(holds) << name;
}

std::int64_t allocations()
{
    return allocationCount;
}

} // namespace bench
