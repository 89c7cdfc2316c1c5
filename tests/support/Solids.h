#pragma once
// What tests build solids with, and what they ask of them.

#include <string>
#include <vector>

#include "ZavBody.h"
#include "ZavDRepBehavior.h"
#include "ZavGeoFactory.h"
#include "ZavHoxJournalList.h"
#include "ZavMathTransformation.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopData.h"

struct Hole {  // through z
  double x, y, radius;
};
struct EdgeAt {  // the edge through, or nearest to, a point
  double x, y, z;
};

// A geometry factory with everything that operators ask for. Its bodies die with it.
//
//   Scene scene;
//   ZavBody* plate = scene.Drilled(scene.Block(100, 60, 10), {{25, 30, 5}, {75, 30, 5}});
class Scene {
 public:
  Scene() : topData(&configuration, &journal) {}
  Scene(const Scene&) = delete;

  ZavBody* Block(double x, double y, double z);  // one corner at the origin
  ZavBody* Block(const ZavMathPoint& from, const ZavMathPoint& to);
  ZavBody* Cylinder(double x, double y, double radius, double height, double z = 0);
  ZavBody* Cone(double x, double y, double bottomRadius, double topRadius, double height, double z = 0);
  ZavBody* Drilled(const ZavBody* body, const std::vector<Hole>& holes);
  ZavBody* Filleted(const ZavBody* body, const std::vector<EdgeAt>& edges, double radius);
  ZavBody* Chamfered(const ZavBody* body, const std::vector<EdgeAt>& edges, double length);
  ZavBody* Joined(const ZavBody* a, const ZavBody* b);
  ZavBody* Cut(const ZavBody* body, const ZavBody* tool);
  ZavBody* Glued(const ZavListPtr<ZavBody>& volumes);  // one body; volumes that touch share the faces there
  ZavBody* Read(const std::string& file);              // .step, .stp or .brep

  ZavSoftwareConfiguration configuration;
  ZavDRepBehavior behavior{nullptr, ZavDRepBehavior::DirectEditing};  // without it a plain solid has no features
  ZavGeoFactory factory;
  ZavHoxJournalList journal{&configuration};
  ZavTopData topData;
};

// Moves, for operators that take transformations.
inline ZavMathTransformation By(double x, double y, double z = 0) {
  return ZavMathTransformation(ZavMathVector(x, y, z));
}
inline ZavMathTransformation Up(double z) {
  return By(0, 0, z);
}

ZavFace* FaceAt(const ZavBody* body, const ZavMathPoint& point);  // the face through, or nearest to, a point
ZavEdge* EdgeNear(const ZavBody* body, const ZavMathPoint& point);
ZavVertex* VertexNear(const ZavBody* body, const ZavMathPoint& point);
double Volume(const ZavBody* body);
double Area(const ZavBody* body);
int FaceCount(const ZavBody* body);
bool IsValid(const ZavBody* body);  // the kernel's check of the whole body, and the form that bodies have here
