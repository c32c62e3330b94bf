#pragma once

#include <QImage>

namespace datamgmt {

// A picture that the laboratory has put into its installation's root folder; null without the file.
QImage logoNamed(const QString &fileName);

} // namespace datamgmt
