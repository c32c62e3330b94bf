/*
 * Loads a set-up file by reading it and then parsing it; a failed read gives nothing, while
 * content that doesn't parse gives default texts, from which the values are still worked out.
 */
#include "engine/instruments/drivers/outside/sweepfile.h"

#include "platform/files/files.h"

namespace engine::instruments {

QString SweepFile::rangeName() const
{
    // "200 mA" becomes "200MA".
    return Range.isEmpty() ? "AUTO" : Range.toUpper().remove(u' ');
}

std::optional<SweepFile> readSweepFile(const Profile &profile)
{
    const Result<QByteArray> content = platform::readFile(profile.FRAProcName);
    if (!content)
        return std::nullopt;
    const Result<formats::FraFile> file = formats::parseFraFile(*content);
    const auto *found = file ? std::get_if<formats::FraSetupText>(&*file) : nullptr;
    const formats::FraSetupText text = found ? *found : formats::FraSetupText();
    return SweepFile{text, profile.setUpPath, sweepOf(text)};
}

} // namespace engine::instruments
