#pragma once
#include <string>

#include "ZavBody.h"
#include "ZavHoxDebug.h"
#include "ZavHoxOutput.h"
#include "ZavListPtr.h"

// What operators write into their dumps, and marks on bodies for whoever watches an edit.
class ZavfynUtilDebug {
 public:
  // A title with the number of objects, then their tags on one line; null objects count as tag 0.
  template <class T>
  static void DumpList(const ZavListPtr<T>& objects, const std::string& title, ZavHoxOutput& output) {
    output << "#     " << title << " (" << objects.Size() << ") :";
    DumpTags(objects, output);
  }
  template <class T>
  static void DumpTags(const ZavListPtr<T>& objects, ZavHoxOutput& output) {
    for (const T* object : objects) output << " " << (object ? object->GetTag() : 0ul);
    output << "\n";
  }
  static void PutNameOnBody(ZavBody* body, const std::string& name) {
    if (body) body->PutAttribute("Name", name);
  }
  template <class T>
  static void PutColorOnList(const ZavListPtr<T>& objects, int red, int green, int blue) {
    for (T* object : objects) ZavHoxDebug::PutColor(object, red, green, blue);
  }
};
