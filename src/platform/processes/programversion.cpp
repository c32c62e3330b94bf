/*
 * Walks through the section table of a 64-bit ELF file until a section has the wanted name, and
 * reads the version from its start.
 */
#include "platform/processes/programversion.h"

#include "platform/files/file.h"
#include "platform/processes/programs.h"

#include <elf.h>

namespace platform {

std::optional<ProgramVersion> programVersion(const QString &name)
{
    const auto file = File::open(programPath(name), File::Mode::Read);
    if (!file)
        return std::nullopt;
    // A file too short for a header yields zeros, which the check of the magic bytes turns away.
    const auto header = file->recordAt<Elf64_Ehdr>(0).value_or(Elf64_Ehdr{});
    if (!bytesOf(header).startsWith(ELFMAG) || header.e_ident[EI_CLASS] != ELFCLASS64)
        return std::nullopt;

    const auto section = [&](quint64 index) {
        const auto offset = qint64(header.e_shoff + index * sizeof(Elf64_Shdr));
        return file->recordAt<Elf64_Shdr>(offset).value_or(Elf64_Shdr{});
    };
    // The size includes the closing zero, 15 + 1 = 16 bytes, so a longer name that begins alike
    // doesn't match.
    const QByteArray wanted(TREVIK_VERSION_SECTION, sizeof TREVIK_VERSION_SECTION);
    const quint64 names = section(header.e_shstrndx).sh_offset;
    for (quint64 index = 0; index < header.e_shnum; ++index) {
        const Elf64_Shdr each = section(index);
        if (file->readAt(qint64(names + each.sh_name), wanted.size()) != wanted)
            continue;
        if (const auto version = file->recordAt<ProgramVersion>(qint64(each.sh_offset)))
            return *version;
    }
    return std::nullopt;
}

} // namespace platform
