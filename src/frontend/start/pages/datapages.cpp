/*
 * Builds the page of entry fields for a screen number; its members put their fields on the forms
 * as they are initialized. A start uses a page in two steps: entries() hands over what the checks
 * look at, and once the dialog is hidden, start() calls fillRecord(), which copies the fields to
 * that page's record in state(). The fields are read anew in the second step, so they must still
 * hold what was checked. Numbers reach the records as floats, through leading() or whole().
 */
#include "frontend/start/pages/page.h"

#include "frontend/start/rules/fieldtexts.h"
#include "frontend/start/rules/offers.h"
#include "frontend/startup/state/state.h"
#include "platform/texts/text.h"
#include "widgets/fields/controls.h"
#include "widgets/input/inputmethod.h"

// Each page declares its fields in the order in which they stand on it.
namespace frontend::start {
namespace {

using controls::DateTimePickerX;
using platform::setNarrowField;
using widgets::FieldChecks;
using widgets::Form;
using widgets::forNumber;
using widgets::textField;
using enum HistoryOrder;

float leading(const QString &text)
{
    return float(numberIn(text));
}

// 0 unless the whole text is a number.
float whole(const QComboBox *box)
{
    // An empty field, a text such as "3 V" and a typed 0 all put the same 0 in the record.
    return float(widgets::typedNumber(box->currentText()).value_or(0));
}

// Gives a fixed default the form of a function, as selectedOnEntry() takes it. The text is
// captured as a copy, so the function stays valid after the argument is gone.
std::function<QString()> always(const QString &text)
{
    return [text] { return text; };
}

class Page2 final : public Page
{
public:
    explicit Page2(FieldChecks &checks) : Page("IniFrame_2_", "Initialize2.dat", checks) {}

    // A description of four parts holds the first four entries.
    void procedureChosen(const QString &description) override
    {
        const QStringList parts = description.split(";;");
        const std::array fields{m_comment, m_load, m_schedule, m_endVoltage};
        // The loop runs only for exactly four parts: "AA;;10;;1h/d;;0.9" sets comment AA, load 10,
        // schedule 1h/d and end voltage 0.9, while three or five parts change nothing. An empty
        // part counts too, so "AA;;;;1h/d;;0.9" empties the load.
        for (qsizetype part = 0; parts.size() == std::ssize(fields) && part < parts.size(); ++part)
            fields[part]->setText(parts[part]);
    }

    PageEntries entries() const override
    {
        // Except for a jump, start() starts no test when the name comes without a field, so a page
        // has to fill in the name here.
        return {.name = entryOf(m_name),
                .comment = entryOf(m_comment),
                .lot = entryOf(m_lot),
                .batch = entryOf(m_batch)};
    }

    void fillRecord() const override
    {
        auto &record = state().initial2Data;
        // Assigning the whole record sets the members that aren't named back to their defaults, so
        // nothing is left over from an earlier start. The texts must follow, or this would wipe
        // them. The other pages keep the same order.
        record = {.InitDataType = Screen2,
                  .LoadRes = leading(m_load->text()),
                  .TestEndV = leading(m_endVoltage->text()),
                  .TestTemp = leading(m_temperature->text()),
                  .SampleRate = leading(m_sampleRate->text()),
                  .ManufactureDate = m_date->Date()};
        setNarrowField(record.Comment, m_comment->text());
        setNarrowField(record.DisChSch, m_schedule->text());
        // Without a lot the file name stands in: name "C12" and an empty lot store "C12". The
        // spaces are trimmed only after that choice, so a lot of two spaces is stored as an empty
        // text.
        setNarrowField(record.LOTno, (m_lot->text().isEmpty() ? m_name : m_lot)->text().trimmed());
        setNarrowField(record.TestCode, m_testCode->currentText());
        setNarrowField(record.Storage, m_storage->currentText());
        setNarrowField(record.Factory, m_factory->currentText());
        setNarrowField(record.TypeCode, m_cellType->currentText());
        // The load is kept as typed beside the number in LoadRes, so that wording which a float
        // can't hold still reaches the record.
        setNarrowField(record.LoadResString, m_load->text());
        setNarrowField(record.BatchName, m_batch->text());
    }

private:
    // These initializers run after the Page constructor and in the order of declaration, so the
    // forms of the base can be used here.
    QLineEdit *m_comment = m_top->add("Comment", text("CommentEdit"));
    QLineEdit *m_load = m_left->add("Load resistance [Ohm]", forNumber(text("LoadResEdit")));
    QLineEdit *m_schedule = m_left->add("Discharge schedule", forCodes(text("DisChSchEdit", fitting(25))));
    QLineEdit *m_endVoltage = m_left->add("Test end voltage [V]", forNumber(text("TestEndVEdit")));
    QLineEdit *m_temperature = m_left->add("Test temperature [degC]", forNumber(text("TestTempEdit")));
    QLineEdit *m_sampleRate = m_left->add("Sample rate [/min]", forNumber(text("SampleRateEdit")));
    DateTimePickerX *m_date = m_left->add("Manufacture date", today("ManDateTimePicker"));
    QLineEdit *m_name = m_right->add("Filename", nameOrRandom("Init2FNEdit"));
    QLineEdit *m_lot = m_right->add("LOT no.", forCodes(text("LOTnoEdit")));
    QLineEdit *m_batch = m_right->add("Batch", forCodes(text("BatchEdit")));
    HistoryBox *m_testCode =
        m_right->add("Test code", names("TestCodeCombo", "Test Code", Appended, fitting(50)));
    HistoryBox *m_storage = m_right->add("Storage", names("StorageCombo", "Storage", Appended, fitting(50)));
    HistoryBox *m_factory = m_right->add("Factory", names("FactoryCombo", "Factory", Appended, fitting(50)));
    HistoryBox *m_cellType =
        m_right->add("Cell type", names("TypeCodeCombo", "Type Code", Appended, fitting(50)));
};

// Serves Screen3 and Screen4, which share the fields and the record; the screen number only goes
// into InitDataType, by which the two can be told apart there.
class Page3 final : public Page
{
public:
    Page3(int screen, FieldChecks &checks) : Page("IniFrame_3_", "Initialize3.dat", checks), m_screen(screen)
    {}

    PageEntries entries() const override { return {.name = entryOf(m_name), .comment = entryOf(m_comment)}; }

    void fillRecord() const override
    {
        auto &record = state().initial3Data;
        record = {.InitDataType = records::u16(m_screen),
                  .ProductionDate = m_date->Date(),
                  .EndV1 = whole(m_endV1),
                  .EndV2 = whole(m_endV2),
                  .EndV3 = whole(m_endV3),
                  .XMax = whole(m_xMax),
                  .YMin = whole(m_yMin),
                  .YMax = whole(m_yMax)};
        setNarrowField(record.Comment, m_comment->text());
        // The dots are put in whatever the fields hold: 12345, 06 and 0789 become "12345.06.0789",
        // and an empty middle field gives "12345..0789".
        setNarrowField(record.TypeCode, m_code1->text() + u'.' + m_code2->text() + u'.' + m_code3->text());
        setNarrowField(record.IECno, m_iec->currentText());
        setNarrowField(record.Manufacturer, m_manufacturer->currentText());
        setNarrowField(record.Storage, m_storage->currentText());
        setNarrowField(record.Temperature, m_temperature->currentText());
        setNarrowField(record.Humidity, m_humidity->currentText());
    }

private:
    int m_screen;
    QLineEdit *m_comment = m_top->add("Comment", text("Comment_3_Edit", atMost(250)));
    QLineEdit *m_name =
        m_left->add("File name", selectedOnEntry("TestFileNameEdit_3_", shortName(25), defaultFileName));
    // These three get their place on the form through the row below, so they must be declared
    // before m_code. Together their defaults make the type code "00000.00.0000".
    QLineEdit *m_code1 = selectedOnEntry("TC_1_Edit", digits(5), always("00000"));
    QLineEdit *m_code2 = selectedOnEntry("TC_2_Edit", digits(2), always("00"));
    QLineEdit *m_code3 = selectedOnEntry("TC_3_Edit", digits(4), always("0000"));
    QWidget *m_code = m_left->add("Type code", widgets::row({m_code1, m_code2, m_code3}));
    HistoryBox *m_iec = m_left->add("IEC no.", names("IECCombo", "IEC no", Alphabetical, atMost(8)));
    HistoryBox *m_manufacturer =
        m_left->add("Manufacturer", names("ManufacturerCombo", "Manufacturer", Alphabetical, atMost(16)));
    DateTimePickerX *m_date = m_left->add("Production date", today("PD_DateTimePicker"));
    HistoryBox *m_storage =
        m_left->add("Storage", names("StorageCombo_3_", "Storage", Alphabetical, atMost(6)));
    HistoryBox *m_temperature =
        m_left->add("Temperature", list("TempCombo", "Temperature", Alphabetical, atMost(12)));
    HistoryBox *m_humidity = m_left->add("Humidity", list("HumCombo", "Humidity", Alphabetical, atMost(10)));
    // The group must be declared above its boxes, whose initializers already add to it; the same
    // goes for m_axes.
    Form *m_ends = group("GroupBoxX2");
    HistoryBox *m_endV1 = m_ends->add("End voltage #1", numbers("EV1Combo", "EndV1"), "Volt");
    HistoryBox *m_endV2 = m_ends->add("End voltage #2", numbers("EV2Combo", "EndV2"), "Volt");
    HistoryBox *m_endV3 = m_ends->add("End voltage #3", numbers("EV3Combo", "EndV3"), "Volt");
    Form *m_axes = group("GroupBoxX3");
    HistoryBox *m_xMax = m_axes->add("X-axis maximum", numbers("XMaxCombo", "X-Max"), "Hour");
    HistoryBox *m_yMin = m_axes->add("Y-axis minimum", numbers("YMinCombo", "Y-Min"), "Volt");
    HistoryBox *m_yMax = m_axes->add("Y-axis maximum", numbers("YMaxCombo", "Y-Max"), "Volt");
};

// Its plain fields and its date stay as they are from one opening to the next.
class Page5 final : public Page
{
public:
    explicit Page5(FieldChecks &checks) : Page("IniFrame_5_", "Initialize5.dat", checks) {}

    PageEntries entries() const override
    {
        // The object name goes along with the chamber's number, as refuse() finds the field to
        // focus by such a name. A number of 0, for no chamber, is passed on without a test here.
        return {.name = entryOf(m_name),
                .comment = entryOf(m_comment),
                .lot = entryOf(m_lot),
                .chamber = {m_chamber->number(), m_chamber->objectName()}};
    }

    void fillRecord() const override
    {
        auto &record = state().initial5Data;
        // Only the end voltage becomes a number on this page; load and temperature are stored as
        // typed. The chamber isn't written to this record and leaves the page by entries() alone.
        record = {.InitDataType = Screen5,
                  .ProductionDate = m_date->Date(),
                  .TestEndV = leading(m_endVoltage->text())};
        setNarrowField(record.Comment, m_comment->text());
        setNarrowField(record.CellType, m_cellType->currentText());
        setNarrowField(record.LotNo, (m_lot->text().isEmpty() ? m_name : m_lot)->text().trimmed());
        setNarrowField(record.Manufacturer, m_manufacturer->currentText());
        setNarrowField(record.Storage, m_storage->currentText());
        setNarrowField(record.Load, m_load->text());
        setNarrowField(record.Temperature, m_temperature->text());
        setNarrowField(record.TestCode, m_testCode->currentText());
    }

private:
    // The plain fields come from textField() and the date from a bare picker, where Page2 uses
    // text() and today(). Keep that rule about their contents in mind before exchanging these
    // helpers.
    QLineEdit *m_comment = m_top->add("Comment", textField("Comment5Edit"));
    QLineEdit *m_load = m_left->add("Load resistance [Ohm]", textField("LoadRes5Edit"));
    QLineEdit *m_endVoltage = m_left->add("Test end voltage [V]", forNumber(textField("TestEndV5Edit")));
    QLineEdit *m_temperature = m_left->add("Test temperature [degC]", textField("TestTemp5Edit"));
    DateTimePickerX *m_date = m_left->add("Production date", new DateTimePickerX("Man5DateTimePicker"));
    ChamberList *m_chamber = addChamberList(m_left, "EVCombo_5");
    QLineEdit *m_name = m_right->add("Filename", nameOrRandom("Init5FNEdit"));
    QLineEdit *m_lot = m_right->add("LOT no.", forCodes(textField("LOTno5Edit")));
    HistoryBox *m_testCode =
        m_right->add("Test code", names("TestCode5Combo", "Test Code", Appended, fitting(20)));
    HistoryBox *m_storage = m_right->add("Storage", names("Storage5Combo", "Storage", Appended, fitting(20)));
    HistoryBox *m_manufacturer =
        m_right->add("Manufacturer", names("Factory5Combo", "Factory", Appended, fitting(20)));
    HistoryBox *m_cellType =
        m_right->add("Cell type", names("TypeCode5Combo", "Type Code", Appended, fitting(20)));
};

// Has no separate field for a file name: the serial serves as the name in entries() and as the
// Comment of the record.
class Page6 final : public Page
{
public:
    explicit Page6(FieldChecks &checks) : Page("IniFrame_6_", "Initialize6.dat", checks) {}

    PageEntries entries() const override
    {
        return {.name = entryOf(m_serial), .comment = entryOf(m_comment)};
    }

    void fillRecord() const override
    {
        auto &record = state().initial6Data;
        // Both minimum values are read by leading(), while Page3, Page7 and Page11 read their
        // number boxes by whole(), which would store 0 for a text such as "2 Ah".
        record = {.InitDataType = Screen6,
                  .MinCap = leading(m_capacity->currentText()),
                  .MinPlateauV = leading(m_plateau->currentText())};
        // What is typed under Comment doesn't get into the record; entries() is its way out of the
        // page.
        setNarrowField(record.Comment, m_serial->text().trimmed());
        setNarrowField(record.Load, m_load->currentText());
        setNarrowField(record.TestedBy, m_operator->currentText());
    }

private:
    QLineEdit *m_serial =
        m_top->add("Serial", selectedOnEntry("TestFileNameEdit_6_", shortName(16), always({})));
    HistoryBox *m_load = m_top->add("Load", list("LoadCombo_6_", "Load", Alphabetical, atMost(16)));
    HistoryBox *m_capacity = m_top->add("Minimum capacity [Ah]", numbers("MinCapCombo", "MinCap"));
    HistoryBox *m_plateau = m_top->add("Minimum plateau voltage [V]", numbers("PlatVCombo", "PlatV"));
    HistoryBox *m_operator =
        m_top->add("Tested by", names("OperatorCombo_6_", "Operator", Alphabetical, atMost(16)));
    QLineEdit *m_comment = m_top->add("Comment", text("Comment_6_Edit", atMost(250)));
};

// Describes a chart with two vertical axes: the Y members of the record take the limits of the
// V-axis, and the Y2 members those of the I-axis.
class Page7 final : public Page
{
public:
    explicit Page7(FieldChecks &checks) : Page("IniFrame_7_", "Initialize7.dat", checks) {}

    PageEntries entries() const override { return {.name = entryOf(m_name), .comment = entryOf(m_comment)}; }

    void fillRecord() const override
    {
        auto &record = state().initial7Data;
        record = {.InitDataType = Screen7,
                  .XMax = whole(m_xMax),
                  .YMin = whole(m_yMin),
                  .YMax = whole(m_yMax),
                  .Y2Min = whole(m_y2Min),
                  .Y2Max = whole(m_y2Max)};
        setNarrowField(record.Comment, m_comment->text());
        setNarrowField(record.SerialNo, m_serial->currentText());
        setNarrowField(record.SpecCap, m_capacity->currentText());
    }

private:
    QLineEdit *m_name =
        m_top->add("File name", selectedOnEntry("TestFileNameEdit_7_", shortName(25), defaultFileName));
    QLineEdit *m_comment = m_top->add("Description", text("Comment_7_Edit", atMost(250)));
    HistoryBox *m_serial =
        m_left->add("Serial no.", names("Serial_7_Combo", "Serial_No_7_", Alphabetical, atMost(8)));
    // An alphabetical list is sorted as text, so "10" stands before "9"; only ByValue goes by the
    // number.
    HistoryBox *m_capacity =
        m_left->add("Specified capacity", list("SpecCap_7_Combo", "Spec_Cap_7_", Alphabetical, atMost(10)));
    Form *m_axes = group("GroupBoxX4");
    HistoryBox *m_xMax = m_axes->add("X-axis maximum", numbers("XMax_7_Combo", "X-Max_7_"), "Hour");
    HistoryBox *m_yMin = m_axes->add("V-axis minimum", numbers("YMin_7_Combo", "Y-Min_7_"), "Volt");
    HistoryBox *m_yMax = m_axes->add("V-axis maximum", numbers("YMax_7_Combo", "Y-Max_7_"), "Volt");
    HistoryBox *m_y2Min = m_axes->add("I-axis minimum", numbers("Y2Min_7_Combo", "Y2-Min_7_"), "Amp");
    HistoryBox *m_y2Max = m_axes->add("I-axis maximum", numbers("Y2Max_7_Combo", "Y2-Max_7_"), "Amp");
};

class Page11 final : public Page
{
public:
    explicit Page11(FieldChecks &checks) : Page("IniFrame_11_", "Initialize11.dat", checks) {}

    void reset() override
    {
        Page::reset();
        // The chart type goes back to none, so that the choice from an earlier opening isn't taken
        // over.
        m_chartType->setCurrentIndex(-1);
    }

    PageEntries entries() const override
    {
        // The index is -1 while no chart type is chosen. fillRecord() passes it to u16() without a
        // test, so it relies on a type having been chosen by then.
        return {.name = entryOf(m_name),
                .comment = entryOf(m_comment),
                .chartType = {m_chartType->currentIndex(), m_chartType->objectName()}};
    }

    // Neither the comment nor the file name is written to this record; both leave the page by
    // entries().
    void fillRecord() const override
    {
        auto &record = state().initial11Data;
        record = {.InitDataType = Screen11,
                  .InitDataSubType = 1,
                  .EndV1 = whole(m_endV1),
                  .EndV2 = whole(m_endV2),
                  .ChartType = records::u16(m_chartType->currentIndex())};
        setNarrowField(record.CellType, m_cellType->currentText());
        setNarrowField(record.Chemistry, m_chemistry->currentText());
        setNarrowField(record.Manufacturer, m_manufacturer->currentText());
        setNarrowField(record.SampleID, m_sample->text());
        setNarrowField(record.ExpiryDateText, m_expiry->text());
    }

private:
    QLineEdit *m_comment = m_top->add("Comment", text("Comment_11_Edit"));
    QLineEdit *m_name = m_left->add("File name", forCodes(text("TestFileNameEdit_11_")));
    HistoryBox *m_cellType =
        m_left->add("Cell Type", names("CellTypeCombo11", "CellType11", Alphabetical, fitting(50)));
    HistoryBox *m_chemistry =
        m_left->add("Chemistry", names("ChemistryCombo11", "Chemistry11", Alphabetical, fitting(50)));
    HistoryBox *m_manufacturer = m_left->add(
        "Manufacturer", names("ManufacturerCombo11", "Manufacturer11", Alphabetical, fitting(50)));
    QLineEdit *m_expiry = m_left->add("Expiry date on cell", textField("ExpiryDateText"));
    QLineEdit *m_sample = m_left->add("Sample ID", forCodes(text("SampleIDEdit11", fitting(50))));
    HistoryBox *m_endV1 = m_right->add("End voltage #1", numbers("EV1Combo11", "EndV1_11"));
    HistoryBox *m_endV2 = m_right->add("End voltage #2", numbers("EV2Combo11", "EndV2_11"));
    // The place in this list is what the record stores: Cycle 0, Minutes 1, Hours 2 and Days 3. A
    // new type has to go to the end, or the numbers of others change.
    QComboBox *m_chartType = m_right->add(
        "Chart type", widgets::choice("ChartTypeCombo11", {"Cycle", "Minutes", "Hours", "Days"}));
};

} // namespace

// A number without a page of its own gives a plain Page and not a null pointer, so the dialog can
// call its page without a test.
Page *makeDataPage(int screen, FieldChecks &checks)
{
    switch (screen) {
    case Screen2:
        return new Page2(checks);
    case Screen3:
    case Screen4:
        return new Page3(screen, checks);
    case Screen5:
        return new Page5(checks);
    case Screen6:
        return new Page6(checks);
    case Screen7:
        return new Page7(checks);
    case Screen11:
        return new Page11(checks);
    default:
        return new Page("noPage", {}, checks);
    }
}

} // namespace frontend::start
