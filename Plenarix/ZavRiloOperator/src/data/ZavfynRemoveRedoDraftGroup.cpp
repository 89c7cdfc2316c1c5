/*
 * Gives groups of drafted faces their common ground: access to the persistent context, the way
 * from recorded faces to those of a later body, and dumps of state and size.
 */
#include "ZavfynRemoveRedoDraftGroup.h"

#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentUtilities.h"

using Group = ZavfynRemoveRedoDraftGroup;

// Throws if there is no context or it is not a persistent one, so callers can use the reference
// without a test.
ZavfynPersistentContext& Group::GetPersistentContext() const {
  ZavfynPersistentContext* context = GetContext() ? GetContext()->CastToPeristentContext() : nullptr;
  if (!context) ZAV_THROW(InvalidInternalData);
  return *context;
}

ZavListPtrZavFace Group::Represent(const ZavListPtrZavFace& faces, ZavPersistentBody* body) const {
  // The recorded faces belong to the recorded body. For that body they are returned as they are,
  // for another they are followed to it.
  return body == _Data.body ? faces : ZavPersistentUtilities::FollowFaces(faces, _Data.body, body);
}

void Group::DumpObj(ZavHoxOutput& output, short level, short mode) const {
  // Indexed by the run status, so the order must match the enumeration, here and in the short line
  // below.
  static constexpr const char* Names[] = {"Not Run", "Run Ok", "Run Ko"};
  ZavfynAlgoElt::DumpObj(output, level, mode);
  output << "  _RunStatus = " << Names[static_cast<int>(_Status)]
         << "\n  _PullingDirection  = " << _Data.pullingDirection << "\n";
  const auto dump = [&](const char* name, const ZavListPtrZavFace& faces) {
    output << "  " << name << " :";
    for (const ZavFace* face : faces) output << " " << face->GetTag();
    output << "\n";
  };
  dump("_FacesToDraftList", _Data.faces);
  dump("_NeutralFaceList", _Data.neutralFaces);
  output << "\n";
}

void Group::DumpShortLine(ZavHoxOutput& output) const {
  static constexpr const char* Names[] = {"No", "Ok", "Ko"};
  output << "RemoveRedoDraftGroup#" << GetNumber() << " - Run=" << Names[static_cast<int>(_Status)]
         << " - NbDraftedFaces=" << _Data.faces.Size() << " - NbNeutralFaces=" << _Data.neutralFaces.Size() << "\n";
}
