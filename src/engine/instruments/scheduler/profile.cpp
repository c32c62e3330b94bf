/*
 * Finds the set-up file that a step names and tells from a file's content which type of analyzer
 * it is for. profileNamed() builds the path from name and type and passes it to keepInTest(), with
 * isUsable() as the check. The unit calls GetFRAFileType() again before it starts, and refuses a
 * file of another type.
 */
#include "engine/instruments/scheduler/profile.h"

#include "engine/base/neighbours/start.h"
#include "engine/base/state/shared.h"
#include "engine/instruments/scheduler/sweepvalues.h"
#include "platform/files/files.h"
#include "platform/files/inifile.h"
#include "platform/files/paths.h"
#include "platform/oneof.h"

namespace engine::instruments {
namespace {

constexpr float highestAmplitude = 50, highestFrequency = 100'000;

// The sweep must run downwards: 100000 to 0.1 passes, equal frequencies don't.
bool isSweep(const formats::FraFileHead &head, const auto &block)
{
    return head.EDAFType == 0 && block.Amplitude >= 0 && block.Amplitude <= highestAmplitude
           && block.FinalFreq > 0 && block.FinalFreq < block.InitFreq && block.InitFreq <= highestFrequency;
}

FraType typeOf(const QByteArray &content)
{
    // ModuLab files are known by their first line, before the parser sees them.
    const QString firstLine = platform::decodeLines(content).value(0);
    if (firstLine.startsWith("<?xml ", Qt::CaseInsensitive) || firstLine.contains("ModuLab Import"))
        return FraType::ModuLab;
    const Result<formats::FraFile> file = formats::parseFraFile(content);
    if (!file)
        return FraType::None;
    // Text that names one of these two types isn't accepted; they need their own file layout,
    // whose sweep is checked below.
    if (const auto *text = std::get_if<formats::FraSetupText>(&*file))
        return platform::isOneOf(text->FRAType, FraType::Eda, FraType::InHouse) ? FraType::None
                                                                                : text->FRAType;
    if (const auto *own = std::get_if<formats::InHouseFraFile>(&*file); own && isSweep(own->head, own->load))
        return FraType::InHouse;
    // Unlike the in-house type, this one needs an amplitude above 0.
    const auto *eda = std::get_if<formats::EdaFile>(&*file);
    return eda && isSweep(eda->head, eda->EDA_Cmd) && eda->EDA_Cmd.Amplitude > 0 ? FraType::Eda
                                                                                 : FraType::None;
}

// Stricter than the type alone: where a format has a sweepOf(), its values must pass checkSweep()
// too. A file that can't be read or parsed isn't usable.
bool isUsable(const QString &path, FraType type)
{
    const auto hasSoundSweep = [](const formats::FraFile &file) {
        const auto isSound = [](const auto &each) {
            if constexpr (requires { sweepOf(each); })
                return checkSweep(sweepOf(each), {}).has_value();
            else
                return true;
        };
        return std::visit(isSound, file);
    };
    return GetFRAFileType(path) == type
           && platform::readFile(path).and_then(formats::parseFraFile).map(hasSoundSweep).value_or(false);
}

} // namespace

Profile profileNamed(int channel, const QString &name, FraType type)
{
    // The empty profile makes the unit report NoProfile when the entry's turn comes.
    if (!platform::isPlainFileName(name))
        return {};
    const QString setUpPath =
        base::shared().paths.TrevikPath + "\\FRA\\" + name + formats::fraExtension(type);
    const QString path = neighbours::start().keepInTest(
        channel, setUpPath, [&](const QString &file) { return isUsable(file, type); });
    if (type == FraType::ModuLab) {
        const auto file = platform::readFile(path).and_then(formats::parseFraFile);
        // The import only refers to an experiment, so that path takes the place of the file's own.
        // If it can't be read as an import, the plain path below is used.
        if (const auto *reference = file ? std::get_if<formats::ModuLabImport>(&*file) : nullptr)
            return {reference->experimentPath, reference->resultFile, true, reference->experimentPath};
    }
    return {.FRAProcName = path, .setUpPath = setUpPath};
}

FraType GetFRAFileType(const QString &path)
{
    return platform::readFile(path).map(typeOf).value_or(FraType::None);
}

} // namespace engine::instruments
