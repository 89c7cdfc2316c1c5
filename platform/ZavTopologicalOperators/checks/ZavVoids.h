#pragma once

class ZavBody;

// How many closed voids the solids of a body have.
int ZavCountVoids(const ZavBody& body);
