#pragma once
#include <map>
#include <memory>

class QelMesh;
class ZavBody;
class ZavFace;
class ZavHoxTessellateParam;

// Makes an even triangle mesh of a solid, flat faces included, and tells which triangles are whose.
//
//   ZavTessPolyBodyBuilder builder(*body, parameters);
//   std::unique_ptr<QelMesh> mesh = builder.Run();
//   const auto [first, end] = builder.GetTrianglesOf(face);
class ZavTessPolyBodyBuilder {
 public:
  ZavTessPolyBodyBuilder(const ZavBody& body, const ZavHoxTessellateParam& parameters)
      : _Body(body), _Parameters(parameters) {}

  std::unique_ptr<QelMesh> Run();  // a body that cannot be tessellated throws
  // From the first one to before the last; 0 and 0 for a face that is not on the body.
  std::pair<unsigned, unsigned> GetTrianglesOf(const ZavFace* face) const;

 private:
  const ZavBody& _Body;
  const ZavHoxTessellateParam& _Parameters;
  std::map<const ZavFace*, std::pair<unsigned, unsigned>> _Triangles;
};
