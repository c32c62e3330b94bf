/*
 * The main window of the label printer. The operator chooses a symbol and a sheet, and each button
 * gathers the texts of one kind of label and passes them to print(). Gathering gives nullopt when
 * there is nothing to go on with, and then no printing starts. The tester's settings, read once in
 * the constructor, decide which buttons are enabled and supply the counts and folders. SheetFields
 * reports a chosen sheet type to showType, which adapts the module size and the number of labels.
 */
#include "labels/printbarcode/printlabelsform.h"

#include "datawindows/procpickform.h"
#include "formats/procedure/reader.h"
#include "formats/typedlist.h"
#include "labels/printbarcode/customlabelform.h"
#include "labels/sheets/labelrun.h"
#include "labels/vocabulary/labeltexts.h"
#include "platform/files/files.h"
#include "platform/messages.h"
#include "platform/time/datetime.h"
#include "widgets/fields/controls.h"
#include "widgets/windows/busycursor.h"

namespace labels {
namespace {

// Where the module size starts, within the 2 to 6 that symbolChoice allows.
constexpr int usualModuleWidth = 4;

// Names the texts that were refused and lets the others go on, so one short name doesn't stop the
// whole batch. The returned list may be empty.
QStringList tellingOfShortOnes(const TypedLabels &typed)
{
    if (!typed.tooShort.isEmpty())
        platform::warn("A label needs 4 characters or more. There will be none for: "
                       + typed.tooShort.join(", "));
    return typed.labels;
}

// nullopt means that the operator cancelled, which is not the same as an empty list after an
// answer.
std::optional<QStringList> askForLabels(const QString &title, const QString &prompt, QLatin1StringView ending)
{
    const std::optional<QString> typed = platform::askText(title, prompt);
    return typed ? std::optional(tellingOfShortOnes(typedLabels(*typed, u';', ending))) : std::nullopt;
}

std::vector<datawindows::ProcedureFile> proceduresOf(const TSettings &settings)
{
    // Shown until the function returns, since the description of each procedure file is read in
    // the loop below.
    const widgets::BusyCursor busy;
    std::vector<datawindows::ProcedureFile> files;
    for (const QString &name : platform::findFiles(settings.procedureFolder(), "*.000"))
        files.push_back({name, formats::ReadProcDescFast(settings.procedureFolder() + u'\\' + name)});
    // Regime files join the same list with a fixed text in place of a description.
    for (const QString &name : platform::findFiles(settings.regimeFolder(), "*.QRF"))
        files.push_back({name, "REGIME FILE"});
    // Sorted without regard to case. CYCLE1.000 comes before C_Rate.000, because "Y" is less than
    // "_", while a lower-case "y" would come after it.
    std::ranges::sort(files, {}, [](const datawindows::ProcedureFile &file) { return file.name.toUpper(); });
    return files;
}

} // namespace

// m_shell must stay declared before m_settings in the class: members are initialised in that
// order, and ReadSettings needs the shell.
TPrintLabelsForm::TPrintLabelsForm(const QString &argument)
    : Dialog("PrintLabelsForm", "Trevik Print Barcode Labels"),
      m_shell(shellNamed(argument)),
      m_settings(ReadSettings(m_shell)),
      m_sheet(new SheetFields)
{
    setWindowFlags(Qt::Window);
    add(symbolChoice());
    add(m_sheet);
    add(printButtons());
    addButton(
        "CloseBtn", "Close", [this] { close(); }, QDialogButtonBox::RejectRole);
    // Connected before chooseSymbol, so that a sheet type chosen during that first call reaches
    // showType as well. chooseSymbol in turn needs the fields that symbolChoice creates.
    connect(m_sheet, &SheetFields::chosen, this, &TPrintLabelsForm::showType);
    chooseSymbol();
}

QWidget *TPrintLabelsForm::symbolChoice()
{
    constexpr int narrowest = 2, widest = 6;
    BarC = widgets::radioButton("BarC", "Barcode", true);
    QRC = widgets::radioButton("QRC", "QR Code");
    ModuleWidthLabel = widgets::label("ModuleWidthLabel", "Module Size");
    ModuleWidth = widgets::spinBox("ModuleWidth", narrowest, widest, usualModuleWidth);
    // The two radio buttons exclude each other, so QRC toggles on either choice and one connection
    // is enough.
    connect(QRC, &QRadioButton::toggled, this, &TPrintLabelsForm::chooseSymbol);
    return widgets::row({BarC, QRC, widgets::stretch, ModuleWidthLabel, ModuleWidth});
}

// Describes the buttons in a table and then makes them in its order, two to a row. The functions
// in the table run only at a click, so they use the number of labels and the time of that moment.
QWidget *TPrintLabelsForm::printButtons()
{
    // The same for trays and carriers, which differ only in the ending.
    const auto perNumber = [this](QLatin1StringView ending) {
        return newSerialLabels(platform::now(), m_sheet->labelCount(), ending);
    };
    const bool isZelmo = m_shell == Shell::Zelmo;
    struct Button {
        LabelKind kind;
        const char *name, *caption;
        std::function<std::optional<QStringList>()> labels;
    };
    const Button location{LocationLabels, "PrintTPosBtn", "Print Location labels",
                          [this] { return askLocations(); }};
    const Button lot{LotLabels, "PrintLotBtn", "Print Lot labels", [] {
                         return askForLabels("Production Lot Number", "Enter Lot numbers separated by \";\"",
                                             lotEnding);
                     }};
    // Lot and location labels share the third place: with ShellR290A it is the lot button,
    // otherwise the location button.
    const Button buttons[] = {
        {ChannelLabels, "PrintChanBtn", isZelmo ? "Print Group labels" : "Print Channel labels",
         [this, isZelmo] {
             return isZelmo ? groupLabels(m_settings.MaxChans)
                            : channelLabels(m_settings.ChannelNumberOffset, m_settings.MaxChans);
         }},
        {ProcedureLabels, "PrintProcBtn", "Print Procedure labels", [this] { return chooseProcedures(); }},
        m_settings.ShellR290A ? lot : location,
        {OperatorLabels, "PrintOperBtn", "Print Operator labels",
         [] {
             return askForLabels("Operator names to print", "Enter names separated by \";\"", operatorEnding);
         }},
        {TrayLabels, "PrintTrayBtn", "Print Tray labels", [=] { return perNumber(trayEnding); }},
        {CustomLabels, "PrintCustomBtn", "Print Custom labels", [this] { return customLabels(); }},
        {CarrierLabels, "PrintCarrierBtn", "Print Carrier labels", [=] { return perNumber(carrierEnding); }},
        {CommandLabels, "PrintCmdBtn", "Print Command labels",
         [this] { return commandLabels(m_settings.ShellR290A); }},
    };

    const LabelKinds offered = offeredLabels(m_settings, m_shell);
    auto *panel = new QWidget;
    auto *grid = new QGridLayout(panel);
    grid->setContentsMargins({});
    for (const Button &each : buttons) {
        // The function is copied into the handler, because the table is gone when this method
        // returns.
        QPushButton *made = widgets::button(each.name, each.caption, [this, labels = each.labels] {
            if (const std::optional<QStringList> texts = labels())
                print(*texts);
        });
        // A kind that isn't offered is greyed and not left out, so the grid keeps its eight
        // places.
        made->setEnabled(offered.testFlag(each.kind));
        // Counted before the button is added: the third one finds 2, which puts it in row 1,
        // column 0.
        const int place = grid->count();
        grid->addWidget(made, place / 2, place % 2);
    }
    return panel;
}

// The module size matters only for QR codes, and the sheet fields are told which symbol their
// types must suit.
void TPrintLabelsForm::chooseSymbol()
{
    const bool isQR = QRC->isChecked();
    ModuleWidthLabel->setEnabled(isQR);
    ModuleWidth->setEnabled(isQR);
    m_sheet->offer(isQR ? Symbol::QR : Symbol::Code128);
}

void TPrintLabelsForm::showType(const SheetType *type)
{
    // Without a type, or with one that names no module width, the operator's value stays.
    if (type && type->moduleWidth)
        ModuleWidth->setValue(type->moduleWidth);
    // Choosing a type proposes a full sheet and replaces a number typed before.
    m_sheet->setLabelCount(m_sheet->rows() * m_sheet->columns());
}

void TPrintLabelsForm::print(const QStringList &texts)
{
    if (QRC->isChecked())
        PrintQRLabels(texts, m_sheet->sheet(), ModuleWidth->value(), this);
    else
        PrintBarcodeLabels(texts, m_sheet->sheet(), this);
}

// The Limnar shell gets its lettered labels for all MaxTrays locations without a question.
// Otherwise the operator types a list.
std::optional<QStringList> TPrintLabelsForm::askLocations() const
{
    if (m_shell == Shell::Limnar)
        return letteredLocationLabels(m_settings.MaxTrays);
    const auto selection = platform::askText("Tray locations to print", "Enter position numbers", "All");
    if (!selection)
        return std::nullopt;
    // A list that isn't clear is explained and then treated like a cancel, so nothing is printed
    // from a guess. "1;4", for example, is refused because it would be read as 14.
    if (const Result<void> checked = formats::checkTypedList(*selection); !checked) {
        platform::warn(checked.error());
        return std::nullopt;
    }
    return locationLabels(*selection, m_settings.MaxTrays);
}

std::optional<QStringList> TPrintLabelsForm::chooseProcedures()
{
    // The folders are read afresh at each click, so new procedures appear without a restart.
    // Picking nothing counts as a cancel.
    const QStringList names = datawindows::TProcPickForm(proceduresOf(m_settings), this).pickSeveral();
    return names.isEmpty() ? std::nullopt : std::optional(names);
}

std::optional<QStringList> TPrintLabelsForm::customLabels()
{
    TCustomLabelForm form(this);
    // The texts are read after the dialog has closed but while the form still exists.
    return widgets::runModal(form) ? std::optional(tellingOfShortOnes(form.labels())) : std::nullopt;
}

} // namespace labels
