#pragma once

#include "simulator/chamber/textunit.h"

namespace simulator {

// A chamber of one of the types that take texts over TCP.
class TextChamber : public TextUnit
{
public:
    explicit TextChamber(int type);
};

} // namespace simulator
