#pragma once
#include "HRESULT.h"
#include "ZavGeometry.h"
#include "ZavListPtrTypes.h"

class ZavLiveBody;

// A piece of a feature as it was recognised, before it is declared.
class ZavDRepSeed {
 public:
  virtual ~ZavDRepSeed() = default;
};

// What seeds are wanted.
class ZavDRepSoil {
 public:
  explicit ZavDRepSoil(ZavFace* referenceFace = nullptr) : _ReferenceFace(referenceFace) {}
  virtual ~ZavDRepSoil() = default;
  virtual int Check() const { return _ReferenceFace != nullptr; }  // 0 when something is missing
  ZavFace* GetReferenceFace() const { return _ReferenceFace; }     // of a folded sheet

 private:
  ZavFace* _ReferenceFace;
};

// Makes declarative manifolds out of seeds. One class for each kind of representation.
class ZavDRepCreator {
 public:
  enum Type : int { WallAndBend = 0 };
  virtual ~ZavDRepCreator() = default;
  virtual int GetType() const = 0;
  virtual HRESULT CreateDRep() = 0;

  void SetOutputLiveBody(ZavLiveBody* live) { _Live = live; }
  void SetSeeds(const ZavListPtrZavDRepSeed& seeds) { _Seeds = seeds; }
  ZavLiveBody* GetOutputLiveBody() const { return _Live; }
  const ZavListPtrZavDRepSeed& GetSeeds() const { return _Seeds; }

 private:
  ZavLiveBody* _Live = nullptr;
  ZavListPtrZavDRepSeed _Seeds;
};
