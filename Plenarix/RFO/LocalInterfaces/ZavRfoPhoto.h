#pragma once
#include <string>

#include "ZavCell.h"
#include "ZavRfoObj.h"

// What can show ribbons as a body of their own, for traces. An error on the way leaves it without picture, never the
// caller without run.
class ZavRfoPhoto : public ZavRfoObj {
 public:
  using ZavRfoObj::ZavRfoObj;

  ~ZavRfoPhoto() override;

  void SetObjects(const ZavListPtrZavRfoObj& objects, int mode);  // mode 1
  void Extract();
  void SaveAs(const std::string& name);
  ZavBody* GetResultBody() const { return _ResultBody; }

 private:
  void CollectCells(ZavListPtrZavCell& cells) const;
  void Discard();

  ZavListPtrZavRfoObj _Objects;
  ZavBody* _ResultBody = nullptr;
};
