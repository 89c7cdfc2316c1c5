#pragma once
#include "ZavHoxVirtual.h"

class ZavBody;
class ZavFace;

// Gives a plain body its declarative representation with more kinds of features than the base agents find. The
// implementation is supplied by another library, which exports ZavBToD_BdgAdvCreate.
class ZavBToD_Bdg : public ZavHoxVirtual {
 public:
  virtual void SetMode(int mode) = 0;
  virtual int AddFeatureType(int type) = 0;
  virtual void SetReferenceFace(ZavFace* face) = 0;
  virtual int Run() = 0;
  virtual void GetResult(ZavBody*& result) = 0;
};
