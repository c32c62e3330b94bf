/*
 * Reads a ModuLab experiment document into ModuLabExperiment. Values goes through the XML once and
 * flattens it into tables keyed by path; readHardware and readStep then pick out what they need,
 * in any order. readModuLabDocument accepts any well-formed XML and reports what it found, while
 * parseModuLabDocument also insists on at least one step.
 */
#include "formats/fra/modulab.h"

#include "platform/texts/numbers.h"

#include <QHash>
#include <QRegularExpression>
#include <QXmlStreamReader>

namespace formats {
namespace {

constexpr char versionPath[] = "FileHeader/ProcedureWorkbenchModulabVersion";
constexpr char bandwidthPath[] = "PotentiostatSetup/Ranges/Bandwidth";

// Texts and attributes by their path below the root: "HardwareRequirements/HV". Where an element names a
// value as both, the attribute counts. Steps are numbered from 1, as in "Steps/2/StepType".
class Values
{
public:
    explicit Values(QXmlStreamReader &xml)
    {
        // Counts the root too. "Steps/1/ImpedanceSetup/AcLevel" is five names deep with it, and
        // its attribute Value is still stored; elements further down are ignored.
        constexpr qsizetype deepestUsed = 5;
        QStringList path;
        while (!xml.atEnd()) {
            const auto token = xml.readNext();
            if (token == QXmlStreamReader::StartElement) {
                // A step is a child of Steps directly below the root. Its number takes the place
                // of its name, since several steps would otherwise share the same keys.
                const bool isStep = path.size() == 2 && path[1] == u"Steps"
                                    && xml.name().compare(u"Step", Qt::CaseInsensitive) == 0;
                path << (isStep ? QString::number(++steps) : xml.name().toString());
            } else if (token == QXmlStreamReader::EndElement) {
                path.removeLast();
            }
            // Must come after the path was updated: skipped elements also add and remove their
            // names, or later keys would be wrong.
            if (path.size() > deepestUsed)
                continue;
            const QString key = path.mid(1).join(u'/');
            // Text can arrive in several pieces, hence the appending. Repeated elements other than
            // steps share a key, so their texts are joined, whereas for attributes the last one
            // counts.
            if (token == QXmlStreamReader::Characters)
                m_texts[key] += xml.text();
            for (const QXmlStreamAttribute &attribute :
                 xml.isStartElement() ? xml.attributes() : QXmlStreamAttributes())
                m_attributes[key + u'/' + attribute.name().toString()] = attribute.value().toString();
        }
    }

    // An attribute has the same key as a child element of that name would have, and wins even when
    // it is empty.
    QString rawText(const QString &path) const { return m_attributes.value(path, m_texts.value(path)); }
    QString text(const QString &path) const { return rawText(path).trimmed(); }
    bool says(const QString &path, QStringView word) const
    {
        return word.compare(text(path), Qt::CaseInsensitive) == 0;
    }
    int whole(const QString &path, int fallback) const
    {
        // The fallback serves both for a missing value and for one that is no whole number.
        return platform::parseInt(text(path)).value_or(fallback);
    }
    float number(const QString &path) const
    {
        return float(platform::parseFloat(text(path).replace(u',', u'.')).value_or(0));
    }

    int steps = 0;

private:
    QHash<QString, QString> m_texts, m_attributes;
};

std::optional<QString> impedanceStepOf(const Values &values)
{
    // The first match counts and is returned as a path prefix. When an open-circuit step comes
    // first, that is "Steps/2/".
    for (int number = 1; number <= values.steps; ++number) {
        const QString step = QString("Steps/%1/").arg(number);
        if (values.says(step + "StepType", u"PotentiostaticImpedance")
            || values.says(step + "StepType", u"GalvanostaticImpedance"))
            return step;
    }
    return std::nullopt;
}

void readStep(const Values &values, ModuLabExperiment &experiment)
{
    // Without an impedance step the first step is read instead; hasImpedanceStep tells the caller
    // about it.
    const QString step = impedanceStepOf(values).value_or("Steps/1/"), sweep = step + "ImpedanceSetup/";
    experiment.galvanostatic = values.says(step + "StepType", u"GalvanostaticImpedance");
    // A missing text replaces the default of the experiment with an empty one; only the whole
    // numbers below have a fallback.
    experiment.BaseLevel = values.text(step + "ScanSetup/BaseLevel/Value");
    experiment.Versus = values.text(step + "ScanSetup/BaseLevel/Versus");
    experiment.AcLevel = values.text(sweep + "AcLevel/Value");
    experiment.StartFrequency = values.text(sweep + "StartFrequency/Value");
    experiment.EndFrequency = values.text(sweep + "EndFrequency/Value");
    experiment.NumPoints = values.whole(sweep + "NumPoints", experiment.NumPoints);
    experiment.IntegrationTime = values.text(sweep + "IntegrationTime/Value");
    experiment.IntegrationCycles = values.whole(sweep + "IntegrationCycles", 1);
}

void readHardware(const Values &values, ModuLabExperiment &experiment)
{
    const QString hardware = "HardwareRequirements/", ranges = "PotentiostatSetup/Ranges/";
    experiment.WiringConfiguration = values.text(hardware + "WiringConfiguration");
    experiment.InternalBooster = values.text(hardware + "InternalBooster");
    experiment.HV = values.text(hardware + "HV");
    experiment.ExternalBooster = values.text(hardware + "ExternalBooster");
    // Only an explicit "false" switches these two off; a missing value counts as active. The
    // limits below work the other way and need an explicit "true".
    experiment.HvActive = !values.says(hardware + "HvActive", u"false");
    experiment.EbActive = !values.says(hardware + "EbActive", u"false");
    experiment.PolarityConvention = values.text(hardware + "PolarityConvention");
    experiment.Grounding = values.text(hardware + "Grounding");
    experiment.Bandwidth = values.whole(bandwidthPath, -1);
    experiment.CurrentRange = values.whole(ranges + "CurrentRangeMax", 0);
    experiment.HighStability = values.text(ranges + "HighStability");
    // The names must follow the order of ModuLabQuantity, because the position becomes the index
    // into SafetyLimits.
    for (size_t quantity = 0; const char *name : {"Voltage", "Current", "Charge"}) {
        const QString limit = QString("SafetyLimits/") + name;
        // One Enabled and one Unit stand for both ends of a limit: the first is taken from the
        // minimum, the second from the maximum.
        experiment.SafetyLimits[quantity++] = {
            values.number(limit + "Min/Value"), values.number(limit + "Max/Value"),
            values.says(limit + "Min/Enabled", u"true"), values.text(limit + "Max/Units")};
    }
}

} // namespace

Result<ModuLabDocument> readModuLabDocument(const QByteArray &content)
{
    QXmlStreamReader xml(content);
    const Values values(xml);
    // The constructor of Values has consumed the whole stream, so an error anywhere in the
    // document shows here.
    if (xml.hasError())
        return failure(QString("Invalid XML in line %1: %2").arg(xml.lineNumber()).arg(xml.errorString()));

    ModuLabExperiment experiment;
    experiment.comment = values.rawText("sComment").replace(QRegularExpression(R"(\\([\\ ]))"), "\\1");
    experiment.version = values.whole(versionPath, 1);
    // The number of steps alone decides this; their types are not looked at.
    experiment.wrapOpenCircuit = values.steps == 3;
    experiment.AdvSettings = values.says("AdvSettings", u"true");
    readHardware(values, experiment);
    readStep(values, experiment);
    // The version and bandwidth are read again with 0 as fallback, which lets the caller see that
    // the document gave none. In the experiment itself the fallbacks are 1 and -1.
    return ModuLabDocument{experiment, values.steps, impedanceStepOf(values).has_value(),
                           values.whole(versionPath, 0), values.whole(bandwidthPath, 0)};
}

Result<ModuLabExperiment> parseModuLabDocument(const QByteArray &content)
{
    return readModuLabDocument(content).and_then(
        [](const ModuLabDocument &read) -> Result<ModuLabExperiment> {
            // Well-formed XML of another kind also has no steps and is refused here.
            if (read.steps == 0)
                return failure("Invalid XML: step-count in experiment file");
            return read.experiment;
        });
}

} // namespace formats
