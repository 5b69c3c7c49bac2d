// Calls a function of a loaded module of which only the address is known.
#pragma once
#include "console/vision/imaging/mMath.h"

namespace console::mApiByPointer {

// All arguments go as whole numbers of 32 bits, halves to the even neighbour. 0 for the address 0; any other
// one has to be that of a function with as many of them.
template <typename... Arguments>
int CallFunctionByPointer(quintptr address, Arguments... arguments) {
    if (address == 0)
        return 0;
    const auto function = reinterpret_cast<int (*)(decltype(mMath::ToLong(double(arguments)))...)>(address);
    return function(mMath::ToLong(double(arguments))...);
}

} // namespace console::mApiByPointer
