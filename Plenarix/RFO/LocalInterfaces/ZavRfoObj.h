#pragma once
#include <source_location>

#include "ZavHoxVirtual.h"
#include "ZavRfoLevel.h"
#include "ZavRfoLists.h"

class ZavBody;
class ZavDomain;
class ZavGeoFactory;
class ZavLiveBody;
class ZavSoftwareConfiguration;

// Root of the ribbon model: everything that one run of the ribbon order builds over a body. Created by the container
// and gone with it. What it answers about geometry is computed on first need and kept, because the body does not change
// during a run.
class ZavRfoObj : public ZavHoxVirtual {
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
  ZavRfoObj(ZavRfoContainer* container, unsigned type);
  ZavRfoObj(const ZavRfoObj&) = delete;
  ZavRfoObj& operator=(const ZavRfoObj&) = delete;

  int GetObjectTag() const { return _ObjectTag; }  // counts the model objects of the process
  unsigned GetObjectType() const { return _Type; }
  ZavRfoContainer* GetContainer() const { return _Container; }
  const ZavRfoCtxt& GetContext() const { return *_Context; }

  // The object as one of its kinds, else null.
  virtual ZavRfoRibbon* CastToRibbon() { return nullptr; }
  virtual ZavRfoBone* CastToBone() { return nullptr; }
  virtual ZavRfoJoin* CastToJoin() { return nullptr; }
  virtual class ZavRfoBFilBase* CastToBFilBase() { return nullptr; }
  virtual ZavRfoBFil* CastToBFil() { return nullptr; }
  virtual ZavRfoBoss* CastToBoss() { return nullptr; }
  virtual ZavRfoStif* CastToStif() { return nullptr; }
  virtual ZavTopRfoVtx* CastToVtx() { return nullptr; }
  virtual ZavTopRfoEdg* CastToEdg() { return nullptr; }
  virtual ZavTopRfoFac* CastToFac() { return nullptr; }

  virtual int GetDumpLevel() const;
  // Counts and traces that the solid looks otherwise than expected; the run goes on.
  void AddAnomaly(const std::source_location& place = std::source_location::current()) const;
  int GetNbAnomalies() const { return _NbAnomalies; }
  // A request that the object's state forbids, and topology that contradicts the model.
  [[noreturn]] void ThrowInvalidInput(const std::source_location& place = std::source_location::current()) const;
  [[noreturn]] void ThrowBadTopology(const std::source_location& place = std::source_location::current()) const;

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
  ZavRfoContainer* _Container;
  ZavRfoCtxt* _Context;
  unsigned _Type;
  int _DataLevel;
  mutable int _NbAnomalies = 0;
};

// What ribbon bundles of every kind have in common.
class ZavRfoBFilBase : public ZavRfoObj {
 public:
  using ZavRfoObj::ZavRfoObj;
  ZavRfoBFilBase* CastToBFilBase() override { return this; }
};
