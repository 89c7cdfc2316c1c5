#include "TemporaryFile.h"
