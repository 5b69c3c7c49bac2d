#include "app/screens.h"

Screens &screens() {
    static Screens plugged;
    return plugged;
}
