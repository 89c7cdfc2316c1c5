#pragma once
#include "SharedPtr.h"
#include "ZavBody.h"

#include <string>

// A warning or error located on a body: a message key with the bodies to show and a text of the caller's request.
class ZavHoxDiagnosis : public ZavCounted {
 public:
  explicit ZavHoxDiagnosis(std::string key, std::string catalogue = "ZavTopologicalOperators")
      : _Key(std::move(key)), _Catalogue(std::move(catalogue)) {}

  const std::string& GetKey() const { return _Key; }
  const std::string& GetCatalogue() const { return _Catalogue; }
  // Bodies that show the place; `also` are shown beside them.
  void SetLocation(const ZavListPtrZavBody& bodies, const ZavListPtrZavBody& also = {}) { _Bodies = bodies, _Also = also; }
  const ZavListPtrZavBody& GetLocation() const { return _Bodies; }
  const ZavListPtrZavBody& GetSecondLocation() const { return _Also; }
  void SetRequest(const std::string& text) { _Request = text; }
  const std::string& GetRequest() const { return _Request; }
  void SetInformationOnErrorType(int type) { _Type = type; }
  int GetInformationOnErrorType() const { return _Type; }

 private:
  std::string _Key, _Catalogue, _Request;
  ZavListPtrZavBody _Bodies, _Also;
  int _Type = 3;
};
