#include "printing/tests/support/pdf.h"

#include "platform/files/paths.h"
#include "testing/programs.h"

#include <QDir>
#include <QXmlStreamReader>

namespace test {

Pdf::Pdf(QString path) : m_path(platform::nativePath(path))
{
    QXmlStreamReader xml(outputOf("pdftotext", {"-raw", "-bbox", m_path, "-"}));
    const auto inches = [&](const char *name) { return xml.attributes().value(name).toDouble() / 72; };
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        if (xml.name() == u"page")
            m_pages.push_back({{inches("width"), inches("height")}});
        if (xml.name() == u"word") {
            const QRectF box(QPointF(inches("xMin"), inches("yMin")),
                             QPointF(inches("xMax"), inches("yMax")));
            m_pages.back().words.push_back({xml.readElementText(), box});
        }
    }
}

QString Pdf::text(int page) const
{
    QStringList words;
    for (const Word &word : m_pages.at(page - 1).words)
        words << word.text;
    return words.join(' ');
}

QRectF Pdf::placeOf(const QString &word, int page) const
{
    const auto &words = m_pages.at(page - 1).words;
    const auto found = std::ranges::find(words, word, &Word::text);
    if (found == words.end())
        throw std::runtime_error(("No " + word + " in: " + text(page)).toStdString());
    return found->box;
}

QImage Pdf::picture(int page, int dotsPerInch) const
{
    const QString number = QString::number(page);
    return QImage::fromData(
        outputOf("pdftoppm", {"-r", QString::number(dotsPerInch), "-f", number, "-l", number, m_path}));
}

QString Pdf::imageList() const
{
    return outputOf("pdfimages", {"-list", m_path});
}

void keepPicture(const QImage &picture, const QString &name)
{
    const QString folder = QCoreApplication::applicationDirPath() + "/../pictures/printing/";
    QDir().mkpath(folder);
    picture.save(folder + name + ".png");
}

} // namespace test
