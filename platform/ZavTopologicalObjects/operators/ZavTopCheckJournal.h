#pragma once

class ZavBody;

// What a recorded run gave, to compare a replay with.
class ZavTopCheckJournal {
 public:
  explicit ZavTopCheckJournal(ZavBody* outputBody = nullptr) : _OutputBody(outputBody) {}
  ZavBody* GetOutputBody() const { return _OutputBody; }  // null when nothing was recorded

 private:
  ZavBody* _OutputBody;
};
