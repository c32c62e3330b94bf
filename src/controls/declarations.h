#pragma once

#include "controls/common/formcontrol.h"

namespace controls {

// Tells a program which version of this library it has loaded.
class DeclarationsX : public FormControl
{
    Q_OBJECT
    Q_PROPERTY(int TvkTest32XVersion READ TvkTest32XVersion WRITE SetTvkTest32XVersion)

public:
    explicit DeclarationsX(const QString &name, QWidget *parent = nullptr);

    int TvkTest32XVersion() const; // not inline, or the program would only read its own header
    void SetTvkTest32XVersion(int) {}
};

} // namespace controls
