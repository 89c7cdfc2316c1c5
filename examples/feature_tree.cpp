// Prints how a plain solid could have been built.
//
//   feature_tree [FILE]         .step, .stp or .brep; without FILE, a built-in solid

#include <cstdio>

#include "SolidFiles.h"
#include "ZavHoxOutput.h"
#include "ZavMessageCatalogue.h"
#include "ZavRefeatureOpe.h"
#include "ZavTopData.h"

int main(int count, char** words) try {
  const ZavHoxOutputCapture quiet;
  ZavGeoFactory factory;
  const ZavTopData data;
  ZavBody* const body = count > 1 ? ReadSolid(factory, words[1]) : BuiltInSolid(factory);

  const std::unique_ptr<ZavRefeatureOpe> search(ZavCreateRefeatureOpe(&factory, &data, body));
  if (search->Run() != 0) return std::fprintf(stderr, "there is no feature tree\n"), 1;
  ZavHoxOutput tree;
  search->DumpOutput(tree);  // a line for each feature; `GetFeatureTree` has them with all that there is to know
  std::fputs(tree.GetText().c_str(), stdout);
  for (const ZavHoxDiagnosis* warning : search->RequireExtensible()->GetWarnings())  // it has bodies that show where
    std::fprintf(stderr, "warning: %s\n", ZavMessageText(ZavError(warning->GetKey())).c_str());
} catch (const std::exception& error) {
  return std::fprintf(stderr, "%s\n", error.what()), 1;
}
