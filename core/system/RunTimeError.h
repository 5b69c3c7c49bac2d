#pragma once
#include "platform/RunTimeError.h"
