/*
 * Collects the kernel faces of both sides, each in its own list, and has NeutralSkin build the
 * skin between them for the pulling direction.
 */
#include "ZavNeutralSkin.h"

#include <TopoDS.hxx>

#include "OperatorKernel.h"
#include "RuledSkinKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavNeutralSkin::Compute() {
  return ZavRunAlgorithm(*this, {}, "Skin", "TopOpIntBadTopology", [&] {
    std::vector<TopoDS_Face> sides[2];
    for (const int side : {0, 1})
      for (const ZavFace* face : _Sides[side]) sides[side].push_back(TopoDS::Face(ZavShapeOf(*face)));
    return NeutralSkin(sides[0], sides[1], gp_Dir(KernelVector(_Pull)));
  });
}
