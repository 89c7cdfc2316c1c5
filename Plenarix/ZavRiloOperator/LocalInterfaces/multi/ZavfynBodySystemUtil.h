#pragma once
#include "ZavListPtrTypes.h"
#include "ZavRiloShapeBodySystem.h"

// Lists of body systems, and of what edits made of them, as operators on several bodies pass them around. The lists own
// their entries: CleanCopyList and CleanList delete them. Null entries are allowed and keep their places; one system
// may stand at several places.
class ZavfynBodySystemUtil {
 public:
  using Systems = ZavListPtrZavRiloShapeBodySystem;
  using Entries = ZavListPtrZavfynDispatchBodyInputData;

  static void CleanCopyList(Systems& systems);
  static void CleanList(Entries& entries);
  static void CopyList(const Systems& systems, Systems& copies);  // appends copies; twins become one system
  // Systems of the same bodies in the same order become one, which then stands at all their places.
  static void CleanTwinSystem(Systems& systems);

  // The body that an operator on these is made for: the first there is; null without any.
  static ZavBody* GetBodyForOperatorConstructor(const Systems& systems);
  static ZavBody* GetBodyForOperatorConstructor(const Systems& systems, const Systems& otherwise);
  static ZavBody* GetBodyForOperatorConstructor(const Entries& entries);
  static ZavBody* GetBodyForOperatorConstructor(const ZavListPtrZavBody* bodies, const ZavListPtrZavBody* otherwise);
  static ZavListPtrZavBody GetBodiesForOperatorConstructor(const Systems& systems);
  static void GetBodyList(const Systems& systems, ZavListPtrZavBody& bodies);  // each once
  static void GetBodyList(const Entries& entries, ZavListPtrZavBody& bodies);  // inputs and results as they come

  static void DumpList(const Systems& systems, ZavHoxOutput& output);
  static void DumpList(const Entries& entries, ZavHoxOutput& output);
  static void DumpSystem(const ZavRiloShapeBodySystem* system, ZavHoxOutput& output, int index = 0);

  // Records. What is read is appended; damaged records are refused and leave the list as it was.
  static void StreamList(const Systems& systems, ZavMathStream& stream);
  static void StreamList(const Entries& entries, ZavMathStream& stream);
  static void StreamSystem(const ZavRiloShapeBodySystem* system, ZavMathStream& stream);
  static void UnStreamList(Systems& systems, ZavMathStream& stream, const ZavGeoFactory& factory);
  static void UnStreamList(Entries& entries, ZavMathStream& stream, const ZavGeoFactory& factory,
                           ZavSoftwareConfiguration* configuration);
  static std::unique_ptr<ZavRiloShapeBodySystem> UnStreamSystem(ZavMathStream& stream, const ZavGeoFactory& factory);
};
