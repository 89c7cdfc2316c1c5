#pragma once
#include <string>

#include "ZavExtTopOperator.h"
#include "ZavManifold.h"

// What the operators that put fillets in order have in common: a body, some of its fillets, and on demand a result body
// of the faces that they found, so that a recorded run can be compared with its repetition.
class ZavRfoOrderImp : public ZavExtTopOperator {
 public:
  ZavRfoOrderImp(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body);

  ZavBody* GetBody() const { return _Body; }
  void SetCreRes() { _CreateResult = true; }

  void RequireDefinitionOfInputAndOutputObjects() override;  // the body and the fillets
  void WriteInput(ZavMathStream& stream) override;
  // One fillet alone is not worth a record, unless a debug variable names it or one of its faces.
  bool IsRecordable(const char* ribbonVariable, const char* faceVariable, bool skipSingle = true) const;
  void SetRibTag(int tag) { _RibTag = tag; }  // instead of the variable

  // The body and its fillets among the objects of a record; false when there are not as many as the record says.
  static bool GetRecordedInputs(const ZavListPtrZavGeometry& objects, int nbFillets, ZavBody*& body,
                                ZavListPtrZavDeclarativeManifold& fillets);

 protected:
  void DumpInputs(ZavHoxOutput& output, const char* kind) const;
  // On the standard output, for who debugs.
  void TellStart(const std::string& name) const;
  static void TellEnd(const std::string& name, bool isDebugged = true);
  // With a journal of its own when the caller gave none.
  void CreateResult(const ZavListPtrZavDeclarativeManifold& found, const ZavListPtrZavFace& others = {});

  ZavListPtrZavDeclarativeManifold _Inputs;
  bool _CreateResult = false;
  int _RibTag = 0;

 private:
  ZavBody* _Body;
  std::unique_ptr<ZavHoxJournalList> _Journal;
};
