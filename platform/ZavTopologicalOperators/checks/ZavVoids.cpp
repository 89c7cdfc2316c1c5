/*
 * Counts the shells of all solids and takes one off for each solid's outer border: three shells
 * make two voids.
 */
#include "ZavVoids.h"

#include <TopExp_Explorer.hxx>

#include "ZavBodyKernel.h"

int ZavCountVoids(const ZavBody& body) {
  int voids = 0;
  for (TopExp_Explorer solid(ZavShapeOf(body), TopAbs_SOLID); solid.More(); solid.Next(), voids--)
    for (TopExp_Explorer shell(solid.Current(), TopAbs_SHELL); shell.More(); shell.Next()) voids++;
  return voids;
}
