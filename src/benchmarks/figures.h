#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <ctime>
#include <vector>

namespace bench {

// Prints the figure's line; it holds when `measured` is at most `goal`, and fails the run otherwise.
void report(const char *name, double measured, double goal, const char *unit);

// How often this thread has asked for memory so far.
std::int64_t allocations();

// The seconds that `work` takes: the median of several runs.
template<typename Work>
double secondsOf(Work &&work, int runs = 5)
{
    std::vector<double> times;
    times.reserve(runs);
    for (int run = 0; run < runs; ++run) {
        const auto start = std::chrono::steady_clock::now();
        work();
        times.push_back(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    std::ranges::sort(times);
    return times[times.size() / 2];
}

// How many times as much processor time `work` takes as `reference`. They take turns, and the best run of
// each counts, since others use the machine too.
template<typename Work, typename Reference>
double timesOf(Work &&work, Reference &&reference, int runs = 7)
{
    const auto ticksOf = [](auto &each) {
        const std::clock_t start = std::clock();
        each();
        return std::clock() - start;
    };
    std::clock_t ofWork = ticksOf(work), ofReference = ticksOf(reference);
    for (int run = 1; run < runs; ++run) {
        ofWork = std::min(ofWork, ticksOf(work));
        ofReference = std::min(ofReference, ticksOf(reference));
    }
    return double(ofWork) / double(ofReference);
}

// Keeps the compiler from dropping the computation of `value`.
template<typename T>
void keep(const T &value)
{
    asm volatile("" : : "r"(&value) : "memory");
}

} // namespace bench
