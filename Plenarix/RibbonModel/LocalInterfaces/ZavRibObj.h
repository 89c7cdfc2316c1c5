#pragma once
#include <source_location>

#include "ZavHoxVirtual.h"
#include "ZavRfoLevel.h"
#include "ZavRibLists.h"

class ZavBody;
class ZavDomain;
class ZavGeoFactory;
class ZavLiveBody;
class ZavSoftwareConfiguration;

// Root of the ribbon model: everything that one run builds over a body. Created by the container
// and gone with it. What it answers about geometry is computed on first need and kept, because the body does not change
// during a run.
class ZavRibObj : public ZavHoxVirtual {
 public:
  enum Type : unsigned {
    Vertex = 0,
    Edge = 1,
    Face = 2,
    Wire = 3,
    Skin = 4,
    Bone = 6,
    Joint = 7,
    Bundle = 9,
    Cascade = 10,
    Bari = 11,
    Raid = 12,
    Boss = 13,
    Stiffener = 14,
    Linker = 15,
  };
  ZavRibObj(ZavRibContainer* container, unsigned type);
  ZavRibObj(const ZavRibObj&) = delete;
  ZavRibObj& operator=(const ZavRibObj&) = delete;

  int GetObjectTag() const { return _ObjectTag; }  // counts the model objects of the process
  unsigned GetObjectType() const { return _Type; }
  ZavRibContainer* GetContainer() const { return _Container; }
  const ZavRibCtxt& GetContext() const { return *_Context; }
  ZavRibModel& GetModel() const;

  // The object as one of its kinds, else null.
  virtual ZavRibRibbon* CastToRibbon() { return nullptr; }
  virtual ZavRibBone* CastToBone() { return nullptr; }
  virtual ZavRibJoin* CastToJoin() { return nullptr; }
  virtual class ZavRibBFilBase* CastToBFilBase() { return nullptr; }
  virtual ZavRibBFil* CastToBFil() { return nullptr; }
  virtual class ZavRfoBoss* CastToBoss() { return nullptr; }
  virtual class ZavRfoStif* CastToStif() { return nullptr; }
  virtual ZavTopRibVtx* CastToVtx() { return nullptr; }
  virtual ZavTopRibEdg* CastToEdg() { return nullptr; }
  virtual ZavTopRibFac* CastToFac() { return nullptr; }

  virtual int GetDumpLevel() const;
  // Counts and traces that the solid looks otherwise than expected; the run goes on.
  void AddAnomaly(const std::source_location& place = std::source_location::current()) const;
  int GetNbAnomalies() const { return _NbAnomalies; }
  // A request that the object's state forbids, and topology that contradicts the model.
  [[noreturn]] void ThrowInvalidInput(const std::source_location& place = std::source_location::current()) const;
  [[noreturn]] void ThrowBadTopology(const std::source_location& place = std::source_location::current()) const;
  [[noreturn]] void ThrowNotImplemented(const std::source_location& place = std::source_location::current()) const;

  double GetResolution() const;
  double GetAngleTolerance() const;  // radians
  double GetAngleToleranceInDegrees() const;
  ZavBody* GetInputBody() const;
  ZavLiveBody* GetLiveBody() const;
  ZavDomain* GetShell() const;
  ZavGeoFactory* GetFactory() const;
  ZavSoftwareConfiguration* GetSoftwareConfiguration() const;
  int GetDataLevel() const { return _DataLevel; }
  bool Reaches(int level) const { return _DataLevel >= level; }  // a ZavHoxVersionLevel or ZavRfoLevel

 private:
  int _ObjectTag;
  ZavRibContainer* _Container;
  ZavRibCtxt* _Context;
  unsigned _Type;
  int _DataLevel;
  mutable int _NbAnomalies = 0;
};

// Faces of the solid that belong together, as those of a boss, for models that look for such.
class ZavRibFeature : public ZavRibObj {
 public:
  using ZavRibObj::ZavRibObj;
  virtual bool IsRecognised() const = 0;
  virtual bool Contains(const ZavTopRibFac* face) const = 0;
};

// Judges edges between bundles, for models that look for fillets that run down onto others.
class ZavRibCascades : public ZavRibObj {
 public:
  using ZavRibObj::ZavRibObj;
  virtual bool CheckEdge(ZavRibBFil* a, ZavRibBFil* b, ZavTopRibEdg* edge) = 0;
};

// What ribbon bundles of every kind have in common.
class ZavRibBFilBase : public ZavRibObj {
 public:
  using ZavRibObj::ZavRibObj;
  ZavRibBFilBase* CastToBFilBase() override { return this; }
};
