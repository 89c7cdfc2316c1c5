#pragma once
#include <string>

#include "SharedPtr.h"
#include "ZavListPtrTypes.h"

// One remark on a run, with the bodies to show for it: what an operator could not do or did differently. Counted;
// bodies stay their factory's.
class ZavHoxDiagnosis : public ZavCounted {
 public:
  explicit ZavHoxDiagnosis(std::string key, std::string catalogue = "ZavTopologicalOperators")
      : _Key(std::move(key)), _Catalogue(std::move(catalogue)) {}

  const std::string& GetKey() const { return _Key; }
  const std::string& GetCatalogue() const { return _Catalogue; }

  void SetLocation(const ZavListPtrZavBody& bodies) { _Bodies = bodies; }
  const ZavListPtrZavBody& GetLocation() const { return _Bodies; }
  void SetRequest(std::string text) { _Request = std::move(text); }  // what the user asked for
  const std::string& GetRequest() const { return _Request; }
  void SetInformationOnErrorType(int type) { _ErrorType = type; }
  int GetErrorType() const { return _ErrorType; }  // 3, an error, unless set

 private:
  std::string _Key, _Catalogue, _Request;
  ZavListPtrZavBody _Bodies;
  int _ErrorType = 3;
};
