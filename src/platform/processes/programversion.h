#pragma once

#include <QString>

#include <optional>

namespace platform {

struct ProgramVersion {
    quint16 major, minor, release, build;
};

// What a program (named as in programs.h) states as its version, read from its file without starting it.
std::optional<ProgramVersion> programVersion(const QString &name);

} // namespace platform

#define TREVIK_VERSION_SECTION ".trevik.version"

// States the version: once, in the program's main.cpp.
#define TREVIK_PROGRAM_VERSION(major, minor, release, build)                                                 \
    [[gnu::used, gnu::retain,                                                                                \
      gnu::section(TREVIK_VERSION_SECTION)]] static constexpr platform::ProgramVersion ownVersion            \
    {                                                                                                        \
        major, minor, release, build                                                                         \
    }
