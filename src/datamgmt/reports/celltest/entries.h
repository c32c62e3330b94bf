#pragma once

#include <QStringList>

#include <optional>

// What is typed into the cells of the settings forms, and how their files keep it.
namespace datamgmt {

// The text as it is stored: with a point where a comma was typed. An empty one and "Auto" pass. Nothing when
// it is refused; the operator is told.
std::optional<QString> numberEntry(const QString &text);
std::optional<QString> wholeNumberEntry(const QString &text, int least = 0,
                                        int most = std::numeric_limits<int>::max());

// Up to five cut-off voltages, the highest first.
class VCOList
{
public:
    static constexpr int size = 5;

    const QString &operator[](int index) const { return m_texts[size_t(index)]; }
    bool store(int index, const QString &text); // sorts. Tells why it refuses the text.

    std::vector<double> values() const; // up to the first empty one
    QStringList lines() const;          // for a settings file
    void takeLines(const QStringList &lines);

private:
    void sort();

    std::array<QString, size> m_texts;
};

// The cells of a row in a line, separated by commas and quoted where they need it.
QString commaText(const QStringList &cells);
QStringList fieldsOf(const QString &line);

// The entries below "[section]" of a file that the laboratory writes by hand, in the installation's root
// folder. A missing section is added to the file, so that it is easy to fill in.
QStringList infoList(const QString &fileName, const QString &section);

} // namespace datamgmt
