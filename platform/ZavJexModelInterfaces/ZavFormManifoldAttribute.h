#pragma once
#include <memory>
#include <vector>

#include "ZavManifoldAttribute.h"
#include "ZavMathLine.h"

struct ZavFormProfile;  // see ZavFormProfileKernel.h

// What a group of the extrusion layer is: a hole, pocket, notch or pad that was extruded or turned. Found on a body as
// it is; a change of its faces ends it, and it is found again when somebody asks.
class ZavFormManifoldAttribute : public ZavManifoldAttribute {
 public:
  enum Kind : int { Hole, Pocket, Pad, Groove, Shaft, Notch, Slot, Logo };  // a notch is open at a side
  struct Form {
    Kind kind = Hole;
    ZavMathLine axis;  // from the contour into the feature; of a turned one its axis
    double depth = 0;  // along the axis, from the contour
    double angle = 0;  // in radians: by which it turned, or its sides lean inwards along the axis
    std::vector<double>
        radii;  // of its cylinders, each once, from the smallest; half width and length of a slot, half size of a logo
    ZavListPtrZavEdge contour;  // the border where it begins; closed unless it runs out at a side
    ZavListPtrZavCellManifold walls, supports, exits, ends, transitions, limits;
    std::shared_ptr<const ZavFormProfile> profile;  // from which it can be swept again; records leave it out
    bool AddsMaterial() const { return kind == Pad || kind == Shaft; }
  };

  ZavFormManifoldAttribute() = default;
  explicit ZavFormManifoldAttribute(Form form) : _Form(std::move(form)) {}
  const Form& GetForm() const { return _Form; }

  SharedPtr<ZavManifoldAttribute> CreateImage(const Follow& follow) const override;
  const char* GetName() const override { return "Form"; }
  void Write(ZavMathStream& stream) const override;
  void Read(ZavMathStream& stream, const ZavGeoFactory& factory) override;

 private:
  Form _Form;
};
