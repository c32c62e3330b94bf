/*
 * Fills the ModuLab experiment template with the settings of one experiment and returns the XML as
 * UTF-8 bytes. valuesOf turns the settings into named texts; moduLabDocument escapes them, adds
 * the pieces that are markup already and puts each into its "${name}" place in the template. A
 * place whose name has no text is left empty.
 */
#include "formats/fra/modulab.h"

#include "formats/fra/modulabtemplate.h"
#include "formats/procedure/xmltext.h"
#include "platform/texts/numbers.h"

#include <QHash>

namespace formats {
namespace {

QString flag(bool value)
{
    return value ? "true" : "false";
}

// Takes the limits by position, so the first three must be voltage, current and charge in that
// order. A limit yields a Min and a Max element, such as VoltageMin and VoltageMax, which share
// its unit and enabled flag.
QString limitElements(const TModuLabSafetyLimits &limits)
{
    constexpr int floatDigits = 7;
    QString elements;
    for (size_t quantity = 0; const char *name : {"Voltage", "Current", "Charge"}) {
        const ModuLabLimit &limit = limits[quantity++];
        for (const auto &[side, value] : {std::pair("Min", limit.Min), {"Max", limit.Max}}) {
            elements += QString("    <%1%2 Quantity=\"%1\" Value=\"%3\" Units=\"%4\" Enabled=\"%5\" />\n")
                            .arg(name, side, platform::formatGeneral(value, floatDigits),
                                 XmlEscape(limit.Unit), flag(limit.Enabled));
        }
    }
    return elements;
}

QHash<QString, QString> valuesOf(const ModuLabExperiment &e)
{
    QString comment = QString(e.comment).replace(u'\\', "\\\\").replace(u' ', "\\ ");
    comment.removeIf([](QChar c) { return c < u' '; }); // XML has no place for them
    return {{"version", QString::number(e.version)},
            {"comment", comment},
            {"WiringConfiguration", e.WiringConfiguration},
            {"HV", e.HV},
            {"InternalBooster", e.InternalBooster},
            {"ExternalBooster", e.ExternalBooster},
            {"PolarityConvention", e.PolarityConvention},
            {"Grounding", e.Grounding},
            {"HvActive", flag(e.HvActive)},
            {"EbActive", flag(e.EbActive)},
            {"Bandwidth", QString::number(e.Bandwidth)},
            {"HighStability", e.HighStability},
            {"CurrentRange", QString::number(e.CurrentRange)},
            {"StepType", e.galvanostatic ? "GalvanostaticImpedance" : "PotentiostaticImpedance"},
            {"quantity", e.galvanostatic ? "Current" : "Voltage"},
            {"baseUnit", e.galvanostatic ? "mA" : "V"},
            {"acUnit", e.galvanostatic ? "mA" : "mV"},
            {"BaseLevel", e.BaseLevel},
            {"Versus", e.Versus},
            {"StartFrequency", e.StartFrequency},
            {"EndFrequency", e.EndFrequency},
            {"NumPoints", QString::number(e.NumPoints)},
            {"AcLevel", e.AcLevel},
            {"IntegrationTime", e.IntegrationTime},
            {"IntegrationCycles", QString::number(e.IntegrationCycles)},
            {"AdvSettings", flag(e.AdvSettings)}};
}

} // namespace

QByteArray moduLabDocument(const ModuLabExperiment &experiment)
{
    QHash<QString, QString> pieces = valuesOf(experiment);
    // Escaping has to come before the markup pieces are added, or their tags would turn into plain
    // text.
    for (QString &value : pieces)
        value = XmlEscape(value);
    pieces["limits"] = limitElements(experiment.SafetyLimits);
    pieces["endOfStep"] = modulab::endOfStep;
    if (experiment.wrapOpenCircuit)
        pieces["openCircuit"] = QString(modulab::openCircuitStep) + modulab::endOfStep;

    QStringList parts = QString(modulab::experiment).split("${");
    QString text = parts.takeFirst();
    // A part begins with the name of a place: "NumPoints}</a>" gives the number and then "</a>".
    // Inserted text isn't searched for further places.
    for (const QString &part : parts)
        text += pieces.value(part.section(u'}', 0, 0)) + part.section(u'}', 1);
    return text.replace(u'\n', "\r\n").toUtf8();
}

} // namespace formats
