#pragma once

class ZavBody;
class ZavCellManifoldGroup;
class ZavHoxOutput;

// A pattern with its instances, their parts and the reference as a picture for Graphviz, one statement a line.
void DumpPatternGraph(const ZavCellManifoldGroup* pattern, const ZavBody* body, ZavHoxOutput* output);
