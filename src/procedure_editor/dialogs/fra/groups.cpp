#include "procedure_editor/dialogs/fra/groups.h"

#include "platform/texts/regions.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/dialogs/refuse.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/input/inputmethod.h"

#include <QRegularExpressionValidator>

using namespace widgets;

namespace editor {
namespace {

class NumberValidator final : public QRegularExpressionValidator
{
public:
    explicit NumberValidator(QObject *parent)
        : QRegularExpressionValidator(QRegularExpression("-?[0-9]*[.,]?[0-9]*"), parent)
    {}

    State validate(QString &input, int &position) const override
    {
        constexpr char16_t persianPoint = u'\u066B'; // if it were dropped, 1.5 would be 15
        input = platform::withLatinDigits(input).replace(persianPoint, u'.');
        return QRegularExpressionValidator::validate(input, position);
    }
};

QLabel *captionOf(const Form &form, const QWidget *field)
{
    return form.findChild<QLabel *>(field->objectName() + "Label");
}

QString amplitudeCaption(FraType type)
{
    const char *kind = type == FraType::None ? "" : type <= FraType::InHouse ? " peak" : " RMS";
    return QString("Amplitude (mV or mA%1)").arg(kind);
}

QString dcLevelCaption(const FraSetup &setup)
{
    if (setup.type == FraType::Solartron1260)
        return "DC Volt. (V) vs.Open Circuit";
    if (setup.type == FraType::ParStat) {
        return QStringList{"DC Bias. vs. Open Circuit", "DC Bias. vs. Reference"}.value(
            setup.potentialVs, "DC Volt. (V) vs. Open Circuit");
    }
    const bool isVsReference = setup.moduLab.isAdvanced && setup.moduLab.advanced.biasOption == 1;
    return isVsReference ? "DC Volt. vs. Reference" : "DC Volt. vs. Open Circuit";
}

QString bandwidthHint(const FraSetup &setup)
{
    if (setup.type != FraType::Solartron1260)
        return {};
    if (setup.mode == FraSetup::Galvanostatic)
        return "Type A: 150kHz\nType B: 100kHz\nType C: 7.5kHz";
    return "Type A: 600kHz\nType B: 360kHz\nType C: >1MHz\nType D: >600kHz\nType E: 24kHz\nType F: 8kHz\n"
           "Type G: 2.4kHz\nType H: 800Hz\nType I: 80Hz\nType J: 8Hz";
}

void addDcLevel(Form *form, FraSetup &setup, Bindings &bindings)
{
    const auto wasInRange = std::make_shared<bool>(true);
    QLineEdit *level = form->add(
        "DC", numbersOnly(bindings.text("DCPropEdit", setup.dcLevel, [&setup, wasInRange] {
            if (setup.type == FraType::ModuLab && setup.moduLab.boosters.wiring == Boosters::NotChosen) {
                const QString typed = setup.dcLevel;
                setup.setWiring(Boosters::PstatOnly);
                setup.dcLevel = typed;
            }
            if (const auto checked = setup.checkDcLevel(); !checked && *wasInRange)
                platform::notify({.text = checked.error(), .severity = platform::Severity::Warning});
        })));
    bindings.addRule([=, &setup] {
        const auto range = setup.dcLevelRange();
        form->setRowVisible(level, range.has_value());
        captionOf(*form, level)->setText(dcLevelCaption(setup));
        if (range)
            level->setToolTip(numberText(u"0.###", range->first) + " ≤ V. ≤ "
                              + numberText(u"0.###", range->second));
        *wasInRange = setup.checkDcLevel().has_value();
        level->setPalette({});
        if (!*wasInRange)
            setColors(*level, Qt::white, Qt::red);
    });
}

} // namespace

QWidget *parameterGroup(FraSetup &setup, Bindings &bindings)
{
    auto *form = new Form;
    QLineEdit *amplitude = form->add("Amplitude", bindings.text("AmplEdit", setup.amplitude));
    form->add("Initial Frequency (Hz)", bindings.text("InitFEdit", setup.initFreq));
    form->add("Final Frequency (Hz)", bindings.text("FinalFEdit", setup.finalFreq));
    form->add("Steps per Decade", bindings.spin("StepSizeEdit", 1, 50, setup.stepsPerDecade));
    form->add("Current range",
              bindings.list(
                  "CurrentRangeCB", [&] { return setup.currentRanges(); }, setup.currentRange));
    QLineEdit *limit =
        form->add("Curr. Limit (± input.2dp) Amps",
                  readOnlyField("CurrLmtEdit", QString::number(FraSetup::parStatCurrentLimit)));
    QCheckBox *wrap =
        form->add({}, bindings.box("OpenCircuitBox", "Wrap Open-Circuit", setup.moduLab.wrapOpenCircuit));
    wrap->setToolTip("wrap the experiment step in Open-Circuit steps");
    QWidget *frame = group(" FRA Parameters ", form);
    bindings.addRule([=, &setup] {
        frame->setVisible(!setup.imported);
        captionOf(*form, amplitude)->setText(amplitudeCaption(setup.type));
        form->setRowVisible(limit, setup.type == FraType::ParStat);
        wrap->setVisible(setup.type == FraType::ModuLab);
    });
    return frame;
}

QWidget *instrumentGroup(FraSetup &setup, Bindings &bindings)
{
    auto *form = new Form;
    form->add("Mode", bindings.list("ModeCB", {"Potentiostatic", "Galvanostatic"}, setup.mode,
                                    [&] { setup.setMode(setup.mode); }));
    QSpinBox *quality = form->add("Data Quality", bindings.spin("DataQuality", 1, 10, setup.dataQuality));
    QSpinBox *delay = form->add("Measurement Delay (s)", bindings.spin("MeasDelay", 0, 60, setup.measDelay));
    QComboBox *bandwidth =
        form->add("Bandwidth", bindings.list(
                                   "BandwidthCB", [&] { return setup.bandwidths(); }, setup.bandwidth));
    QLineEdit *time =
        form->add("Integration Time (s)", bindings.text("SolartronIntTimeEdit", setup.integrationTime));
    QObject::connect(time, &QLineEdit::editingFinished, [time] {
        const QSignalBlocker once(time);
        if (time->isVisible() && !StrToFloatAny(time->text()))
            refuse(time, "Not a legal number.");
    });
    addDcLevel(form, setup, bindings);
    QComboBox *versus =
        form->add("Reference", bindings.list("BiasVsCB", {"vs. OCP", "vs. Ref"}, setup.potentialVs));
    versus->setToolTip("vs. OpenCircuit, Reference");
    QCheckBox *advanced = form->add({}, bindings.box("ModAdvBox", "Advanced", setup.moduLab.isAdvanced, [&] {
        if (setup.moduLab.isAdvanced)
            return;
        if (platform::acceptCarefully("Discard Adv. Settings?", platform::Severity::Warning))
            setup.moduLab.advanced = {};
        else
            setup.moduLab.isAdvanced = true;
    }));
    QWidget *frame = group(" Setup ", form);
    bindings.addRule([=, &setup] {
        frame->setVisible(setup.type >= FraType::ParStat && !setup.imported);
        form->setRowVisible(quality, setup.type == FraType::ParStat);
        form->setRowVisible(delay, setup.type == FraType::ParStat);
        form->setRowVisible(bandwidth, !setup.bandwidths().isEmpty());
        bandwidth->setToolTip(bandwidthHint(setup));
        form->setRowVisible(time, setup.type == FraType::Solartron1260);
        form->setRowVisible(versus, setup.type == FraType::ParStat && setup.mode == FraSetup::Potentiostatic);
        advanced->setVisible(setup.type == FraType::ModuLab);
    });
    return frame;
}

QLineEdit *numbersOnly(QLineEdit *field)
{
    field->setValidator(new NumberValidator(field));
    return forNumber(field);
}

} // namespace editor
