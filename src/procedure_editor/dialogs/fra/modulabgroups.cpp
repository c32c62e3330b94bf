#include "platform/files/paths.h"
#include "procedure_editor/core/values/numbertexts.h"
#include "procedure_editor/dialogs/fra/groups.h"
#include "procedure_editor/editing/notices.h"
#include "procedure_editor/fra/experiment.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"
#include "widgets/fields/radiogroup.h"

#include <QGridLayout>

using namespace widgets;

namespace editor {
namespace {

void checkIntegrationTime(QString &text)
{
    constexpr double longest = 4'233'600;
    if (text.startsWith(u'-')) {
        text.clear();
        warn("Value must be positive");
    } else if (StrToFloatAny(text) > longest) {
        text.chop(1);
        warn("Value too big, 0.1 < value < 4.2336E+6");
    }
}

QWidget *safetyGroup(ModuLabOptions &options, Bindings &bindings)
{
    auto *table = new QWidget;
    auto *grid = new QGridLayout(table);
    grid->setContentsMargins({});
    grid->addWidget(label("MinLabel", "Min"), 0, 1);
    grid->addWidget(label("MaxLabel", "Max"), 0, 2);
    for (size_t quantity = 0; const QString name : {"Voltage", "Current", "Charge"}) {
        SafetyEntry &entry = options.safeties[quantity];
        QCheckBox *box = bindings.box(name + "SafeBox", name, entry.enabled);
        QLineEdit *min = bindings.text(name + "Min", entry.min),
                  *max = bindings.text(name + "Max", entry.max);
        QComboBox *unit = bindings.list(name + "Unit", safetyUnits(quantity), entry.unit);
        for (int column = 0; QWidget * field : QWidgetList{box, min, max, unit})
            grid->addWidget(field, int(quantity) + 1, column++);
        bindings.addRule([=, &options, &entry] {
            const formats::ModuLabLimit limit = options.boosters.DefaultSafetyLimits()[quantity];
            min->setPlaceholderText(safetyText(quantity, limit.Min));
            max->setPlaceholderText(safetyText(quantity, limit.Max));
            if (entry.unit < 0)
                unit->setCurrentText(limit.Unit);
            for (QWidget *field : QWidgetList{min, max, unit})
                field->setEnabled(entry.enabled);
        });
        ++quantity;
    }
    return group("  Safeties ", table);
}

QString dataFileName(const QString &name)
{
    return platform::baseNameOf(name) + ".data";
}

QString describe(const formats::ModuLabImport &reference, bool usesTestName)
{
    const QString folder = usesTestName ? QString() : platform::folderOf(reference.experimentPath) + u'\\';
    return "Original File Reference: \n" + reference.experimentPath + "\n\nDataFile  (Experiment Result):\n"
           + folder + reference.resultFile;
}

} // namespace

QWidget *boosterGroup(FraSetup &setup, Bindings &bindings)
{
    Boosters &boosters = setup.moduLab.boosters;
    QWidget *wiring =
        bindings.radios("BoosterRG", " Booster ",
                        {"Pstat only (No Booster)", "Pstat + 2A", "Pstat + 2A + HV", "Pstat + HV",
                         "Pstat + HV + External Booster", "Pstat + External Booster"},
                        boosters.wiring, [&] { setup.setWiring(boosters.wiring); });
    auto *form = new Form;
    const auto addList = [&](const QString &name, const QString &caption, const QStringList &items,
                             int &member, bool (Boosters::*isWired)() const,
                             QString (Boosters::*id)() const) {
        QComboBox *list =
            form->add(caption, bindings.list(name, QStringList("Not Fitted") + items, member, [&] {
                forgetSafetyValues(setup.moduLab);
                if (&member == &boosters.external)
                    setup.currentRange = 0; // it has ranges of its own
            }));
        bindings.addRule([=, &boosters, &member] {
            form->setRowEnabled(list, (boosters.*isWired)());
            form->findChild<QLabel *>(name + "Label")
                ->setText(member == Boosters::notFitted ? caption : caption + ": " + (boosters.*id)());
        });
    };
    addList("HCCombo", "High Current", {"Booster 2A <Internal>", "XM Booster 2A <Internal>"},
            boosters.highCurrent, &Boosters::hasHighCurrent, &Boosters::InternalBoosterId);
    addList("HVCombo", "High Voltage", {"HV 30", "HV 100", "XM HV 30", "XM HV 100"}, boosters.highVoltage,
            &Boosters::hasHighVoltage, &Boosters::HighVoltageId);
    addList("EBCombo", "External Booster",
            {"6V, 100A", "8V, 50A", "12V, 20A", "24V, 10A", "50V, 5A", "50V, 25A (125W)", "100V, 3A",
             "10V, 60A", "Unknown"},
            boosters.external, &Boosters::hasExternal, &Boosters::ExternalBoosterId);
    QWidget *frame = column({wiring, group(" Booster Options ", form)});
    bindings.addRule(
        [frame, &setup] { frame->setVisible(setup.type == FraType::ModuLab && !setup.imported); });
    return frame;
}

QWidget *advancedGroup(FraSetup &setup, Bindings &bindings)
{
    ModuLabOptions &options = setup.moduLab;
    AdvancedSettings &advanced = options.advanced;
    const auto biasOptions = [&] {
        return setup.mode == FraSetup::Galvanostatic ? QStringList{"Absolute", "vs Previous", "DC scan value"}
                                                     : QStringList{"Open Circuit", "Reference"};
    };
    auto *form = new Form;
    form->add("Integration Time (s)",
              numbersOnly(bindings.text("ITimeEdit", advanced.integrationTime,
                                        [&] { checkIntegrationTime(advanced.integrationTime); })))
        ->setPlaceholderText("0.1");
    form->add("Integration Cycles", bindings.spin("ICycleEdit", 1, 1000, advanced.integrationCycles));
    form->add("Bandwidth (Hz)",
              bindings.list("BwdthCB", {"Auto", "1 MHz", "100 kHz", "10 kHz", "1 kHz", "100 Hz", "10 Hz"},
                            advanced.bandwidth))
        ->setToolTip("Change Bandwidth");
    form->add("Stability",
              bindings.list("StabilityCB", {"Auto", "High stability", "High speed"}, advanced.stability))
        ->setToolTip("Change Stability");
    form->add("DC Bias Config <Scan Setup>",
              bindings.list("BiasOptionsCB", biasOptions, advanced.biasOption));
    form->add("Polarity Convention", bindings.list("PolConvCB",
                                                   {"Normal V / Normal I", "Reversed V / Reversed I",
                                                    "Normal V / Reversed I", "Reversed V/ Normal I"},
                                                   advanced.polarity));
    form->add("Grounding", bindings.list("GroundCB", {"Internal", "External"}, advanced.grounding));
    form->add({}, safetyGroup(options, bindings));
    const auto forget = [&] { forgetSafetyValues(options); };
    QCheckBox *bypassHv = form->add(
        {}, bindings.box("BypassHVBox", "Bypass High Voltage", options.boosters.bypassHighVoltage, forget));
    QCheckBox *bypassEb = form->add(
        {}, bindings.box("BypassEBBox", "Bypass External Booster", options.boosters.bypassExternal, forget));
    QWidget *frame = group(" Advanced Setup ", form);
    bindings.addRule([=, &setup, &options] {
        frame->setVisible(options.isAdvanced && !setup.imported);
        bypassHv->setEnabled(options.boosters.hasHighVoltage());
        bypassEb->setEnabled(options.boosters.hasExternal());
    });
    return frame;
}

QWidget *importGroup(FraSetup &setup, Bindings &bindings)
{
    QLabel *text = label("ImportLabel");
    QCheckBox *testName = checkBox("DefaultNameBox", "Use Trevik test name");
    testName->setToolTip("Name is assigned at run time");
    QCheckBox *change = checkBox("ChangeNameBox", "Change Data filename");
    change->setToolTip("Assign a different name from default");
    QLineEdit *newName = textField("NewFilename");
    const auto setResultFile = [=, &setup, &bindings](const QString &name) {
        setup.imported->resultFile = name;
        bindings.show();
    };
    const auto endNaming = [=] {
        change->setChecked(false);
        newName->clear();
    };
    QPushButton *ok = button("NameOKBtn", "OK", [=] {
        if (!newName->text().trimmed().isEmpty())
            endNaming();
    });
    // At once, for "Save" may be the next click.
    QObject::connect(newName, &QLineEdit::textEdited, [=](const QString &typed) {
        const QString name = typed.trimmed();
        setResultFile(name.isEmpty() ? QString() : dataFileName(name));
    });
    QWidget *naming = row({label("NewFilenameLabel", "New Filename"), newName, ok});
    naming->hide();
    QObject::connect(change, &QCheckBox::toggled, naming, &QWidget::setVisible);
    QObject::connect(testName, &QCheckBox::clicked, [=, &setup](bool checked) {
        endNaming();
        setResultFile(checked ? formats::ModuLabImport::nameOfTest
                              : dataFileName(platform::folderOf(setup.imported->experimentPath)));
    });
    QWidget *frame = column({text, testName, change, naming});
    bindings.addRule([=, &setup] {
        frame->setVisible(setup.imported.has_value());
        if (!setup.imported)
            return endNaming();
        QString &result = setup.imported->resultFile;
        if (result.isEmpty())
            result = dataFileName(setup.imported->experimentPath);
        testName->setChecked(result.compare(formats::ModuLabImport::nameOfTest, Qt::CaseInsensitive) == 0);
        change->setEnabled(!testName->isChecked());
        text->setText(describe(*setup.imported, testName->isChecked()));
    });
    return frame;
}

} // namespace editor
