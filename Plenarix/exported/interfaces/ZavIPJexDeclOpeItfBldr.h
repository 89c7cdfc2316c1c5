/*
 * Turns calls through one abstract class into calls of the library's creating functions, so that a
 * program needs neither their symbols nor the operators' own classes. One table gives for each
 * method the result, the parameters and the arguments to pass on, and the class expands it into
 * its declarations. A caller gets the builder by its identifier, makes an operator, runs it, reads
 * the result and releases both. Some products feed other creators: body systems go to runners and
 * solvers, run options to the defeaturing operator. What comes as a unique_ptr is deleted by its
 * holder instead of being released.
 */
#pragma once
#include <memory>
#include <vector>

#include "ZavBaseUnknown.h"
#include "ZavDeclarativeManifoldAgent.h"
#include "ZavDynChamferRibbon.h"
#include "ZavDynSplitType.h"
#include "ZavIPJexVirtual.h"
#include "ZavPJexDefeatureRunOptions.h"
#include "ZavPJexDefeatureSelectionFilter.h"
#include "ZavRiloMirrorUtilities.h"
#include "ZavRiloShapeBodySystem.h"
#include "ZavRiloShapeGlobalButtonNavigatorInterface.h"
#include "ZavTopologicalFillType.h"
#include "ZavfynAdvancedStampData.h"
#include "ZavfynRevolPrismData.h"

// First argument of CreateDRepSeedAgent, which passes it on together with the soil. Both are plain
// pointers, so the agent that comes back as a unique_ptr does not show in its type that it depends
// on them.
class ZavDRepCreator;
// Second argument of CreateDRepSeedAgent. Creator and soil are unrelated types to a reader of this
// header, so swapping the two arguments does not compile unless one class derives from the other.
class ZavDRepSoil;
// May be left out of CreateAdvancedBRepToDRepOperator, where it is null by default. Two more
// defaults follow it, so whoever wants to give extra agents must spell out all of them: (factory,
// data, body, application, nullptr, 0, &agents).
class ZavDeclarativeContext;
// Comes as a pointer in some forms and as a reference in others. Most reference forms pass
// &factory on, so both reach the same function; CreateRiloShapeCircularShapeOpe passes the
// reference itself, because an address would not fit what it calls.
class ZavGeoFactory;
// Made from a ZavTopData that is not const, so a caller that holds only const data cannot use this
// creator. The vector of extra agents is not const either, so the operator is free to move the
// agents out of it; do not count on finding them there afterwards.
class ZavIPJexBRepToDRepOperator;
// Links two operators: GetContextualFeatureFollowers of the removal lists these pointers, and
// CreateContextualRedoOpe takes one of them with the body on which its feature is to be found
// again.
class ZavIPJexContextualFeatureFollower;
// Works for a single follower. A removal that lists three followers therefore takes three of these
// operators, each made with its own follower, run, asked with GetContextualLocation and released.
class ZavIPJexContextualRedo;
// The creator takes no sizes. They are given to the operator itself with its two interval methods,
// which has to happen before the run that is to respect them.
class ZavIPJexContextualRemove;
// Has four forms. The one with a pointer to the data and an infrastructure passes *data on, so the
// data must not be null there, while the pointer form for a plain body hands the pointer through
// as it is.
class ZavIPJexDeclarativeOperator;
// Needs run options, which CreateDefeatureRunOptions makes. They come as a unique_ptr and go in as
// a plain pointer or a reference, as in CreateDefeatureOpe(factory, data, body, options.get()), so
// the caller still owns them after the call.
class ZavIPJexDefeatureOpe;
// Both forms take references, for a plain body or for a persistent one with its infrastructure. A
// caller with pointers has to check them for null before it dereferences them, since a reference
// cannot carry a null to the operator.
class ZavIPJexManifoldEditor;
// Has one form, with pointers throughout, and like the recogniser of plain bodies it wants a
// ZavTopData that is not const. Data that other creators accept as const may therefore not fit
// here.
class ZavIPJexRefeatureOpe;
// Element of one of the two kinds of list that a runner accepts. The list types are distinct, so a
// list of top operators does not turn into this one, and an empty pair of braces fits both; name
// the type of an empty list.
class ZavIPJexRunnerOperator;
// Base that the operator interfaces build on, and element of the other list for a runner. Its name
// alone does not let a derived pointer convert to it: a caller that fills such a list must include
// the header of the derived interface.
class ZavIPJexTopOperator;
// Used by CreateCellManifoldGroupSplitter alone. What it returns is an agent and not an operator,
// so it is owned through a unique_ptr and is never released by hand, whereas this argument is an
// interface object.
class ZavIPJexTrimByThick;
// The form without cells calls the creating function with three arguments, and that function's own
// default is an empty list. An empty list in the other form thus does the same: every volume is
// cut. Only the factory turns into an address on the way; data and body stay references.
class ZavIPJexfynAutoPartitioningOpe;
// No body to extrude is among the arguments; the only one, upTo, is a limit and may be left out.
// Unlike the creators that transform faces, this one has no default for the mode, so it must be
// named.
class ZavIPRiloExtrudeOpe;
// Its creator lacks the ending Ope, and so does the function behind it, since the table derives
// that name from the method's. The longer form takes a list of bodies but a list of lists of
// cells.
class ZavIPRiloSelectionAnalyzerOpe;
// Radius and hasFillet stand side by side, and bool and double convert into each other silently.
// Passing (top, true, 2.5, ...) compiles and gives a radius of 1 with a fillet, instead of a
// radius of 2.5.
class ZavIPRiloShapeAdvancedStampOpe;
// Propagation is 1 when left out. It is the last parameter because a default must be, so in the
// long form for a persistent body the infrastructure comes before it: (..., left, right, infra,
// 2), not (..., left, right, 2, infra).
class ZavIPRiloShapeChamferOpe;
// The function behind it takes factory, data and body as references, so its rows carry no address
// signs, unlike the rows around them. The form without the flag leaves that argument out of the
// call, and the default of that function decides.
class ZavIPRiloShapeCircularShapeOpe;
// Compares two lists of the same type, first the previous systems and then the current ones; the
// compiler cannot notice when they are swapped. The journal is optional through a shorter form,
// which leaves it out of the call.
class ZavIPRiloShapeClashStatusOpe;
// Its creator ends in Operator and not in Ope, and must keep doing so, because the table builds
// the called name from it. The skins are passed as domains of the body, not as bodies of their
// own.
class ZavIPRiloShapeCloseOperator;
// Pointer and reference form end in the same call, since the latter passes three addresses.
// Neither takes faces, so what the operator is to work on beyond the body must be told to the
// operator itself.
class ZavIPRiloShapeCornerFaceOpe;
// Takes the moving faces at creation and has no form without them. An operator for another set of
// faces is a new object, with a Release of its own.
class ZavIPRiloShapeDRepDependencyUpdaterOpe;
// Created from a body alone, by pointer. Which features are to be grouped is not part of the call,
// so a fresh operator has not been told by the builder.
class ZavIPRiloShapeDRepGroupOpe;
// Faces and angle come together or not at all: there is no form with faces only. The angle is a
// const reference, so a literal binds to it, and the reference itself need not outlive the call
// expression unless the operator keeps it.
class ZavIPRiloShapeDraftFaceOpe;
// Accepts faces or manifolds. Manifolds are taken in the reference forms only, where an empty pair
// of braces fits either list and has to be given a type. For a persistent body the infrastructure
// is required and comes last.
class ZavIPRiloShapeEraseFaceOpe;
// Both forms take the body only, and both reach the same function. Edges and lengths are not
// arguments, so they have to be given to the operator after it has been made and before it runs.
class ZavIPRiloShapeExtrapolOpe;
// Made without any body. The type is passed by value, so its header is included above, while this
// class is handled through a pointer and its name is enough.
class ZavIPRiloShapeFillOpe;
// Comes with or without edges, but never with a radius: even the longer form leaves an operator
// that still has to be told the size. Only pointer forms exist, so a caller with references passes
// addresses.
class ZavIPRiloShapeFilletOpe;
// Takes nothing but the factory and the data, so the call says nothing about what is to be offset.
// Everything else reaches it through its own methods.
class ZavIPRiloShapeParallelOpe;
// The number of instances is a short, whose usual limit is 32767; a larger int is converted
// silently and arrives as another number. The form without patternMode leaves it out of the call,
// so the called function chooses.
class ZavIPRiloShapePatternDRepCreatorOpe;
// The faces given here are part of the body that is edited. What is to stand in their place is not
// an argument, and has to be told to the operator before the run.
class ZavIPRiloShapeReplaceFaceOpe;
// In the forms without infrastructure, absorption and preview are neighbours of the same type, so
// swapping them compiles. With an infrastructure they are parted by it: (operators, systems,
// absorption, infra, preview).
class ZavIPRiloShapeRunnerOpe;
// Second step after the clash status operator: it is made from a status and not from bodies. The
// status is shared, so it can outlive the operator that found it.
class ZavIPRiloShapeSolveClashOpe;
// Gets its systems as a list, while CreateRiloShapeBodySystem hands each out as a unique_ptr. The
// list does not take them over, so keep those owners alive for as long as the operator works with
// them.
class ZavIPRiloShapeSolveSystemOpe;
// Body and blade are both ZavBody pointers in neighbouring places, the body first. Swapped, they
// still compile and the blade would be what is cut. The three modes have distinct types, and none
// has a default.
class ZavIPRiloShapeSplitOpe;
// Without a value there is only a reference form, so a caller with pointers dereferences them for
// it. With a value both kinds exist and lead to the same function.
class ZavIPRiloShapeThicknessFaceOpe;
// Moves chosen faces, or a whole body when no faces are given. The form with a fixed body also
// wants a paste type, which keeps it apart from the others. Where faces are given the mode may be
// left out, and then ZavRiloShapeRevolPrismMode_None is passed on.
class ZavIPRiloShapeTransformFaceOpe;
// Made by two methods of different names and not by overloads: the one for drawing takes a further
// body. Both want a list, so a single body is passed as a list of one.
class ZavIPRiloShapeValidateOpe;
// The fifth argument picks the form: a transformation, or the flag ifPossible. Any pointer
// converts to bool, so passing &transformation by mistake selects the second form with true, and
// the transformation is lost.
class ZavIPRiloShapeVariationalTransformCellOpe;
// Its forms differ in the type of the map alone. A bare nullptr fits both, so such a call is
// ambiguous and does not compile; a null must be given the type of one map.
class ZavIPRiloTopDeformationOpe;
// Appears only in CreateCellManifoldSimplePatternCreator, as a pointer. The operators for
// persistent bodies in the table take a ZavRiloInfra by reference instead, so the two are not
// interchangeable in a call.
class ZavPersistentCellInfra;
// Goes with the forms for a persistent body, and with two forms of the runner that name no such
// body. As a reference it is mandatory: whoever has none uses the forms for plain bodies.
class ZavRiloInfra;
// Held by shared_ptr, which may name an incomplete class, because its deleter is fixed where the
// object is created. A unique_ptr to it would need the full class wherever it is destroyed.
class ZavRiloShapeClashStatus;
// Stands for something that makes the map for a body, as opposed to a finished map. The type of
// this pointer is all that tells the overloads of CreateRiloTopDeformationOpe apart.
class ZavSpaceDeformationMapDefine;
// The finished map for CreateRiloTopDeformationOpe. Only its pointer goes to the operator, so
// destroying the map before the last run would leave the operator with a dangling pointer.
class ZavSpaceDeformationTopoMap;
// Returned by const pointer from the methods that tell operator names, where the operators' own
// static methods return a reference. Compare what it points to; comparing the pointers compares
// addresses, not names.
class ZavString;
// Const in nearly all creators, but not for CreateAdvancedBRepToDRepOperator and
// CreateRefeatureOpe. Where a row passes *data, a null pointer is not allowed, whatever the
// pointer in the signature suggests.
class ZavTopData;

// Computed from the text while compiling, so builder and caller agree as long as both are built
// with the same string; changing it makes older programs ask for an identifier that is no longer
// known. Being inline, it may stand in a header that many sources include without being defined
// twice.
inline constexpr GUID IID_ZavIPJexDeclOpeItfBldr = ZavInterfaceIdentifier("ZavIPJexDeclOpeItfBldr");

// Makes every operator for programs that know interfaces only, and finds it by name. An operator comes as an interface
// object that the caller holds and must Release; it is null when the operator refuses what it is made with. Everything
// else is the caller's alone. What an operator promises, and what its values mean, stands in the header of the operator
// of the same name.
//
//   void* found = nullptr;  // see ZavFillDictionary.h
//   if (FAILED(ZavFillDictionary::Create("ZavHoxObjectBuilder", IID_ZavIPJexDeclOpeItfBldr, &found))) return;
//   auto* builder = static_cast<ZavIPJexDeclOpeItfBldr*>(found);
//   ZavIPRiloShapeTransformFaceOpe* op = builder->CreateRiloShapeTransformFaceOpe(&factory, &data, body, {face},
//   outwards); if (op->Run() == 0) result = op->GetResult();  // see ZavIPRiloShapeTransformFaceOpe.h op->Release(),
//   builder->Release();
//
// Nobody finds the builder before libPlenarix is loaded. A program that calls none of its functions is linked with
// -Wl,--no-as-needed, since linkers drop libraries that nobody calls, or loads it by name with dlopen.
//
// The table has what it makes by calling the function Zav… of the same name with the arguments that follow the
// parameters.
// clang-format off
#define ZavIPJexDeclOpeItfBldrMethods(METHOD)                                                                        \
  /* --- Moving faces, edges and vertices --- */                                                                     \
  METHOD(ZavIPRiloShapeTransformFaceOpe*, CreateRiloShapeTransformFaceOpe,                                           \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,             \
          const ZavMathTransformation& transformation,                                                               \
          ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None),                                        \
         factory, data, body, faces, transformation, mode)                                                           \
  METHOD(ZavIPRiloShapeTransformFaceOpe*, CreateRiloShapeTransformFaceOpe,                                           \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavFace& faces,             \
          const ZavMathTransformation& transformation,                                                               \
          ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None),                                        \
         &factory, &data, &body, faces, transformation, mode)                                                        \
  METHOD(ZavIPRiloShapeTransformFaceOpe*, CreateRiloShapeTransformFaceOpe,                                           \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* fixedBody,                         \
          const ZavMathTransformation& transformation, int pasteType),                                               \
         factory, data, body, fixedBody, transformation, pasteType)                                                  \
  METHOD(ZavIPRiloShapeTransformFaceOpe*, CreateRiloShapeTransformFaceOpe,                                           \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,                                             \
          const ZavMathTransformation& transformation),                                                              \
         factory, data, body, transformation)                                                                        \
  METHOD(ZavIPRiloExtrudeOpe*, CreateRiloExtrudeOpe,                                                                 \
         (ZavGeoFactory* factory, const ZavTopData* data, const ZavMathTransformation& transformation,               \
          ZavRiloShapeRevolPrismMode mode, ZavBody* upTo = nullptr),                                                 \
         factory, data, transformation, mode, upTo)                                                                  \
  METHOD(ZavIPRiloShapeVariationalTransformCellOpe*, CreateRiloShapeVariationalTransformCellOpe,                     \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavCell& cells,             \
          const ZavMathTransformation& transformation,                                                               \
          ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None),                                        \
         factory, data, body, cells, transformation, mode)                                                           \
  METHOD(ZavIPRiloShapeVariationalTransformCellOpe*, CreateRiloShapeVariationalTransformCellOpe,                     \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavCell& cells,             \
          bool ifPossible, ZavRiloShapeRevolPrismMode mode = ZavRiloShapeRevolPrismMode_None),                       \
         factory, data, body, cells, ifPossible, mode)                                                               \
  /* --- Other edits of faces --- */                                                                                 \
  METHOD(ZavIPRiloShapeThicknessFaceOpe*, CreateRiloShapeThicknessFaceOpe,                                           \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavFace& faces), &factory,  \
         &data, &body, faces)                                                                                        \
  METHOD(ZavIPRiloShapeThicknessFaceOpe*, CreateRiloShapeThicknessFaceOpe,                                           \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,             \
          const double& value),                                                                                      \
         factory, data, body, faces, value)                                                                          \
  METHOD(ZavIPRiloShapeThicknessFaceOpe*, CreateRiloShapeThicknessFaceOpe,                                           \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavFace& faces,             \
          const double& value),                                                                                      \
         &factory, &data, &body, faces, value)                                                                       \
  METHOD(ZavIPRiloShapeDraftFaceOpe*, CreateRiloShapeDraftFaceOpe,                                                   \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body), factory, data, body)                       \
  METHOD(ZavIPRiloShapeDraftFaceOpe*, CreateRiloShapeDraftFaceOpe,                                                   \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body), &factory, &data, &body)                    \
  METHOD(ZavIPRiloShapeDraftFaceOpe*, CreateRiloShapeDraftFaceOpe,                                                   \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces,             \
          const double& angle),                                                                                      \
         factory, data, body, faces, angle)                                                                          \
  METHOD(ZavIPRiloShapeDraftFaceOpe*, CreateRiloShapeDraftFaceOpe,                                                   \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavFace& faces,             \
          const double& angle),                                                                                      \
         &factory, &data, &body, faces, angle)                                                                       \
  METHOD(ZavIPRiloShapeEraseFaceOpe*, CreateRiloShapeEraseFaceOpe,                                                   \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces), factory,   \
         data, body, faces)                                                                                          \
  METHOD(ZavIPRiloShapeEraseFaceOpe*, CreateRiloShapeEraseFaceOpe,                                                   \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavFace& faces), &factory,  \
         &data, &body, faces)                                                                                        \
  METHOD(ZavIPRiloShapeEraseFaceOpe*, CreateRiloShapeEraseFaceOpe,                                                   \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavManifold& manifolds),    \
         &factory, &data, &body, manifolds)                                                                          \
  METHOD(ZavIPRiloShapeEraseFaceOpe*, CreateRiloShapeEraseFaceOpe,                                                   \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavPersistentBody& body, const ZavListPtrZavFace& faces,   \
          ZavRiloInfra& infra),                                                                                      \
         &factory, &data, &body, faces, infra)                                                                       \
  METHOD(ZavIPRiloShapeEraseFaceOpe*, CreateRiloShapeEraseFaceOpe,                                                   \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavPersistentBody& body,                                   \
          const ZavListPtrZavManifold& manifolds, ZavRiloInfra& infra),                                              \
         &factory, &data, &body, manifolds, infra)                                                                   \
  METHOD(ZavIPRiloShapeReplaceFaceOpe*, CreateRiloShapeReplaceFaceOpe,                                               \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& faces), factory,   \
         data, body, faces)                                                                                          \
  METHOD(ZavIPRiloShapeSplitOpe*, CreateRiloShapeSplitOpe,                                                           \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* blade, ZavDynSplitType type,       \
          ZavDynSelectionMode selection, ZavDynExtrapolationMode extrapolation),                                     \
         factory, data, body, blade, type, selection, extrapolation)                                                 \
  /* Bulged by a height, or by the radius of a sphere. */                                                            \
  METHOD(ZavIPRiloShapeCircularShapeOpe*, CreateRiloShapeCircularShapeOpe,                                           \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body), factory, data, body)                       \
  METHOD(ZavIPRiloShapeCircularShapeOpe*, CreateRiloShapeCircularShapeOpe,                                           \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavFace& faces,             \
          const double& value, bool height),                                                                         \
         factory, data, body, faces, value, height)                                                                  \
  METHOD(ZavIPRiloShapeCircularShapeOpe*, CreateRiloShapeCircularShapeOpe,                                           \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavFace& faces,             \
          const double& value),                                                                                      \
         factory, data, body, faces, value)                                                                          \
  /* The map, or what makes one for a body, stays the caller's and must outlive the runs. */                         \
  METHOD(ZavIPRiloTopDeformationOpe*, CreateRiloTopDeformationOpe,                                                   \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavSpaceDeformationTopoMap* map), factory,  \
         data, body, map)                                                                                            \
  METHOD(ZavIPRiloTopDeformationOpe*, CreateRiloTopDeformationOpe,                                                   \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, ZavSpaceDeformationTopoMap* map), &factory, \
         &data, &body, map)                                                                                          \
  METHOD(ZavIPRiloTopDeformationOpe*, CreateRiloTopDeformationOpe,                                                   \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavSpaceDeformationMapDefine* map),         \
         factory, data, body, map)                                                                                   \
  METHOD(ZavIPRiloTopDeformationOpe*, CreateRiloTopDeformationOpe,                                                   \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, ZavSpaceDeformationMapDefine* map),         \
         &factory, &data, &body, map)                                                                                \
  /* --- Fillets and chamfers --- */                                                                                 \
  METHOD(ZavIPRiloShapeFilletOpe*, CreateRiloShapeFilletOpe,                                                         \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body), factory, data, body)                       \
  METHOD(ZavIPRiloShapeFilletOpe*, CreateRiloShapeFilletOpe,                                                         \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavEdge& edges), factory,   \
         data, body, edges)                                                                                          \
  METHOD(ZavIPRiloShapeChamferOpe*, CreateRiloShapeChamferOpe,                                                       \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body), factory, data, body)                       \
  METHOD(ZavIPRiloShapeChamferOpe*, CreateRiloShapeChamferOpe,                                                       \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavEdge& edges,             \
          const ZavListPtrZavFace& supports, ZavDynTypeChamfer type, double left, double right,                      \
          int propagation = 1),                                                                                      \
         factory, data, body, edges, supports, type, left, right, propagation)                                       \
  METHOD(ZavIPRiloShapeChamferOpe*, CreateRiloShapeChamferOpe,                                                       \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, ZavRiloInfra& infra), factory,    \
         data, body, infra)                                                                                          \
  METHOD(ZavIPRiloShapeChamferOpe*, CreateRiloShapeChamferOpe,                                                       \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body, const ZavListPtrZavEdge& edges,   \
          const ZavListPtrZavFace& supports, ZavDynTypeChamfer type, double left, double right,                      \
          ZavRiloInfra& infra, int propagation = 1),                                                                 \
         factory, data, body, edges, supports, type, left, right, infra, propagation)                                \
  /* --- Skins and wires --- */                                                                                      \
  METHOD(ZavIPRiloShapeCloseOperator*, CreateRiloShapeCloseOperator,                                                 \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavDomain& skins), factory, \
         data, body, skins)                                                                                          \
  METHOD(ZavIPRiloShapeFillOpe*, CreateRiloShapeFillOpe,                                                             \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavTopologicalFillType type), factory, data, type)         \
  METHOD(ZavIPRiloShapeParallelOpe*, CreateRiloShapeParallelOpe, (ZavGeoFactory* factory, const ZavTopData* data),   \
         factory, data)                                                                                              \
  METHOD(ZavIPRiloShapeExtrapolOpe*, CreateRiloShapeExtrapolOpe,                                                     \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body), factory, data, body)                       \
  METHOD(ZavIPRiloShapeExtrapolOpe*, CreateRiloShapeExtrapolOpe,                                                     \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body), &factory, &data, &body)                    \
  METHOD(ZavIPRiloShapeCornerFaceOpe*, CreateRiloShapeCornerFaceOpe,                                                 \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body), factory, data, body)                       \
  METHOD(ZavIPRiloShapeCornerFaceOpe*, CreateRiloShapeCornerFaceOpe,                                                 \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body), &factory, &data, &body)                    \
  /* --- Several operators, several bodies --- */                                                                    \
  METHOD(std::unique_ptr<ZavRiloShapeBodySystem>, CreateRiloShapeBodySystem, (ZavBody* body), body)                  \
  METHOD(std::unique_ptr<ZavRiloShapeBodySystem>, CreateRiloShapeBodySystem,                                         \
         (ZavBody* points, ZavBody* wires, ZavBody* skins, ZavBody* volumes), points, wires, skins, volumes)         \
  /* The runner holds the operators; the caller may release them before the run. Within a larger edit it is          \
     refused: the */                                                                                                 \
  /* forms with an infrastructure throw. */                                                                          \
  METHOD(ZavIPRiloShapeRunnerOpe*, CreateRiloShapeRunnerOpe,                                                         \
         (ZavGeoFactory& factory, const ZavTopData& data, const ZavListPtrZavIPJexTopOperator& operators,            \
          const ZavListPtrZavRiloShapeBodySystem& systems, bool absorption, bool preview),                           \
         &factory, &data, operators, systems, absorption, preview)                                                   \
  METHOD(ZavIPRiloShapeRunnerOpe*, CreateRiloShapeRunnerOpe,                                                         \
         (ZavGeoFactory& factory, const ZavTopData& data, const ZavListPtrZavIPJexRunnerOperator& operators,         \
          const ZavListPtrZavRiloShapeBodySystem& systems, bool absorption, bool preview),                           \
         &factory, &data, operators, systems, absorption, preview)                                                   \
  METHOD(ZavIPRiloShapeRunnerOpe*, CreateRiloShapeRunnerOpe,                                                         \
         (ZavGeoFactory& factory, const ZavTopData& data, const ZavListPtrZavIPJexTopOperator& operators,            \
          const ZavListPtrZavRiloShapeBodySystem& systems, bool absorption, ZavRiloInfra& infra, bool preview),      \
         &factory, &data, operators, systems, absorption, infra, preview)                                            \
  METHOD(ZavIPRiloShapeRunnerOpe*, CreateRiloShapeRunnerOpe,                                                         \
         (ZavGeoFactory& factory, const ZavTopData& data, const ZavListPtrZavIPJexRunnerOperator& operators,         \
          const ZavListPtrZavRiloShapeBodySystem& systems, bool absorption, ZavRiloInfra& infra, bool preview),      \
         &factory, &data, operators, systems, absorption, infra, preview)                                            \
  METHOD(ZavIPRiloShapeSolveSystemOpe*, CreateRiloShapeSolveSystemOpe,                                               \
         (ZavGeoFactory& factory, const ZavTopData& data, const ZavListPtrZavRiloShapeBodySystem& systems),          \
         &factory, &data, systems)                                                                                   \
  METHOD(ZavIPRiloShapeClashStatusOpe*, CreateRiloShapeClashStatusOpe,                                               \
         (ZavGeoFactory& factory, const ZavTopData& data, const ZavListPtrZavRiloShapeBodySystem& previous,          \
          const ZavListPtrZavRiloShapeBodySystem& current, ZavHoxJournalList* journal),                              \
         &factory, &data, previous, current, journal)                                                                \
  METHOD(ZavIPRiloShapeClashStatusOpe*, CreateRiloShapeClashStatusOpe,                                               \
         (ZavGeoFactory& factory, const ZavTopData& data, const ZavListPtrZavRiloShapeBodySystem& previous,          \
          const ZavListPtrZavRiloShapeBodySystem& current),                                                          \
         &factory, &data, previous, current)                                                                         \
  METHOD(ZavIPRiloShapeSolveClashOpe*, CreateRiloShapeSolveClashOpe,                                                 \
         (ZavGeoFactory& factory, const ZavTopData& data, const std::shared_ptr<ZavRiloShapeClashStatus>& status),   \
         &factory, &data, status)                                                                                    \
  METHOD(ZavIPRiloShapeValidateOpe*, CreateRiloShapeValidate,                                                        \
         (ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& bodies), factory, data, bodies)   \
  METHOD(ZavIPRiloShapeValidateOpe*, CreateRiloShapeValidateForDraw,                                                 \
         (ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& bodies, ZavBody* drawBody),       \
         factory, data, bodies, drawBody)                                                                            \
  /* --- Finding features --- */                                                                                     \
  METHOD(ZavIPJexBRepToDRepOperator*, CreateAdvancedBRepToDRepOperator,                                              \
         (ZavGeoFactory* factory, ZavTopData* data, ZavBody* body, int application,                                  \
          ZavDeclarativeContext* context = nullptr, int originModeler = 0,                                           \
          std::vector<std::unique_ptr<ZavDeclarativeManifoldAgent>>* extraAgents = nullptr),                         \
         factory, data, body, application, context, originModeler, extraAgents)                                      \
  METHOD(Agent, CreatePatternAdvancedRecognizer, ())                                                                 \
  METHOD(Agent, CreateBRepCopyAdvancedRecognizer, (const ZavListPtrZavFace& faces), faces)                           \
  METHOD(Agent, CreateCutoutAdvancedRecognizer, ())                                                                  \
  METHOD(Agent, CreateWallAndBendRecognizer, ())                                                                     \
  METHOD(Agent, CreateStampRecognizer, ())                                                                           \
  METHOD(Agent, CreateDRepSeedAgent, (ZavDRepCreator* creator, ZavDRepSoil* soil), creator, soil)                    \
  METHOD(Agent, CreateCellManifoldGroupSplitter, (ZavIPJexTrimByThick* trim), trim)                                  \
  METHOD(std::unique_ptr<ZavRiloShapeGlobalButtonNavigatorInterface>, CreateRiloShapeGlobalButtonNavigatorInterface, \
         (ZavLiveBody* live, ZavSoftwareConfiguration* configuration, ZavGeoFactory* factory), live, configuration,  \
         factory)                                                                                                    \
  METHOD(std::unique_ptr<ZavRiloMirrorUtilities>, CreateRiloMirrorUtilities, ())                                     \
  METHOD(std::unique_ptr<ZavRiloMirrorUtilities>, CreateRiloMirrorUtilities, (ZavBody* body), body)                  \
  METHOD(std::unique_ptr<ZavRiloMirrorUtilities>, CreateRiloMirrorUtilities,                                         \
         (ZavPersistentBody* body, ZavRiloInfra& infra), body, infra)                                                \
  METHOD(ZavIPJexRefeatureOpe*, CreateRefeatureOpe, (ZavGeoFactory* factory, ZavTopData* data, ZavBody* body),       \
         factory, data, body)                                                                                        \
  METHOD(ZavIPJexfynAutoPartitioningOpe*, CreatefynAutoPartitioningOpe,                                              \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body), &factory, data, body)                      \
  METHOD(ZavIPJexfynAutoPartitioningOpe*, CreatefynAutoPartitioningOpe,                                              \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, const ZavListPtrZavCell& toPartition),      \
         &factory, data, body, toPartition)                                                                          \
  /* --- Changing and declaring features --- */                                                                      \
  METHOD(ZavIPJexManifoldEditor*, CreateManifoldEditor,                                                              \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body), &factory, &data, &body)                    \
  METHOD(ZavIPJexManifoldEditor*, CreateManifoldEditor,                                                              \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavPersistentBody& body, ZavRiloInfra& infra), &factory,   \
         &data, &body, infra)                                                                                        \
  METHOD(ZavIPJexDeclarativeOperator*, CreateDeclarativeOperator,                                                    \
         (ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body), factory, data, body)                       \
  METHOD(ZavIPJexDeclarativeOperator*, CreateDeclarativeOperator,                                                    \
         (ZavGeoFactory* factory, const ZavTopData& data, ZavPersistentBody& body, ZavRiloInfra& infra), factory,    \
         data, &body, &infra)                                                                                        \
  METHOD(ZavIPJexDeclarativeOperator*, CreateDeclarativeOperator,                                                    \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body), factory, data, body)                       \
  METHOD(ZavIPJexDeclarativeOperator*, CreateDeclarativeOperator,                                                    \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody& body, ZavRiloInfra& infra), factory,    \
         *data, &body, &infra)                                                                                       \
  METHOD(ZavIPRiloShapeDRepDependencyUpdaterOpe*, CreateRiloShapeDRepDependencyUpdaterOpe,                           \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavFace& movingFaces),      \
         factory, data, body, movingFaces)                                                                           \
  METHOD(ZavIPRiloShapeDRepGroupOpe*, CreateRiloShapeDRepGroupOpe,                                                   \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body), factory, data, body)                       \
  METHOD(ZavIPRiloShapePatternDRepCreatorOpe*, CreateRiloShapePatternDRepCreatorOpe,                                 \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* reference,                         \
          ZavHoxJournalList* journal, short instances, const ZavMathTransformation& step, int patternMode),          \
         factory, data, body, reference, journal, instances, step, patternMode)                                      \
  METHOD(ZavIPRiloShapePatternDRepCreatorOpe*, CreateRiloShapePatternDRepCreatorOpe,                                 \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* reference,                         \
          ZavHoxJournalList* journal, short instances, const ZavMathTransformation& step),                           \
         factory, data, body, reference, journal, instances, step)                                                   \
  METHOD(ZavIPRiloShapeAdvancedStampOpe*, CreateRiloShapeAdvancedStampOpe,                                           \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* top, double filletRadius, bool hasFillet,         \
          const ZavMathDirection& direction, double draftAngle, double height),                                      \
         factory, data, top, filletRadius, hasFillet, direction, draftAngle, height)                                 \
  METHOD(ZavIPRiloSelectionAnalyzerOpe*, CreateRiloSelectionAnalyzer,                                                \
         (ZavGeoFactory* factory, const ZavTopData* data), factory, data)                                            \
  METHOD(ZavIPRiloSelectionAnalyzerOpe*, CreateRiloSelectionAnalyzer,                                                \
         (ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavBody& bodies,                           \
          const ZavListPtrListPOfZavCell& cells),                                                                    \
         factory, data, bodies, cells)                                                                               \
  /* --- Taking features off --- */                                                                                  \
  METHOD(std::unique_ptr<ZavPJexDefeatureRunOptions>, CreateDefeatureRunOptions, ())                                 \
  METHOD(std::unique_ptr<ZavPJexDefeatureFilletSelectionFilter>, CreateDefeatureFilletSelectionFilter, ())           \
  METHOD(std::unique_ptr<ZavPJexDefeatureHoleSelectionFilter>, CreateDefeatureHoleSelectionFilter, ())               \
  METHOD(std::unique_ptr<ZavPJexDefeatureChamferSelectionFilter>, CreateDefeatureChamferSelectionFilter, ())         \
  METHOD(std::unique_ptr<ZavPJexDefeatureDraftSelectionFilter>, CreateDefeatureDraftSelectionFilter, ())             \
  METHOD(std::unique_ptr<ZavPJexDefeatureLogoSelectionFilter>, CreateDefeatureLogoSelectionFilter, ())               \
  METHOD(std::unique_ptr<ZavPJexDefeatureSlotSelectionFilter>, CreateDefeatureSlotSelectionFilter, ())               \
  METHOD(ZavIPJexDefeatureOpe*, CreateDefeatureOpe,                                                                  \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavPJexDefeatureRunOptions* options),       \
         factory, data, body, options)                                                                               \
  METHOD(ZavIPJexDefeatureOpe*, CreateDefeatureOpe,                                                                  \
         (ZavGeoFactory& factory, const ZavTopData& data, ZavBody& body, ZavPJexDefeatureRunOptions& options),       \
         &factory, &data, &body, &options)                                                                           \
  METHOD(ZavIPJexContextualRemove*, CreateContextualRemoveOpe,                                                       \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body), factory, data, body)                       \
  METHOD(ZavIPJexContextualRedo*, CreateContextualRedoOpe,                                                           \
         (ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,                                             \
          ZavIPJexContextualFeatureFollower* follower),                                                              \
         factory, data, body, follower)
// clang-format on

class ZavIPJexDeclOpeItfBldr : public ZavBaseUnknown {
 public:
  // Static, so it can be asked without an object. It tells about the class itself, and is the only
  // member declared here that a caller could not reach through the virtual table.
  static ZavMetaClass* MetaObject();
  // Follows the COM pattern: on success *object holds a pointer with a reference of its own, which
  // the caller releases. The pointer must be stored as exactly the type that the identifier names,
  // since callers cast the void* straight back, as the example above does. With several base
  // classes, an address of another base would make that cast point to the wrong place.
  HRESULT QueryInterface(const GUID& identifier, void** object) override;

  using Agent = std::unique_ptr<ZavDeclarativeManifoldAgent>;

  // Under which names operators are recorded.
  virtual const ZavString* GetRiloShapeTransformFaceOpeDefaultOperatorId() = 0;
  // One name for all three forms of the creator, with or without a value, since they make the same
  // kind of operator. It can be asked before any operator exists.
  virtual const ZavString* GetRiloShapeThicknessFaceOpeDefaultOperatorId() = 0;
  // Covers the forms with faces and angle and those with the body alone; the name belongs to the
  // kind of operator, not to how it was made.
  virtual const ZavString* GetRiloShapeDraftFaceOpeDefaultOperatorId() = 0;
  // The same whether faces or manifolds are erased, and whether the body is persistent or plain. A
  // record thus cannot be told apart by this name as to which form made it.
  virtual const ZavString* GetRiloShapeEraseFaceOpeDefaultOperatorId() = 0;
  // Last of the five names offered here. The other operators have no such method in this class, so
  // a caller that needs theirs must know the operator's own class.
  virtual const ZavString* GetDefeatureOpeDefaultOperatorId() = 0;

  // Declares instances in equal steps as a pattern.
  virtual Agent CreateCellManifoldSimplePatternCreator(short instances, const ZavMathTransformation& step,
                                                       ZavPersistentCellInfra* infra) = 0;
  // Where a draft could be hinged; see ZavDeclarativeOperator.h.
  virtual HRESULT GetContextCandidates(ZavSoftwareConfiguration* configuration, ZavBody* body,
                                       const ZavDeclarativeManifold* draft, ZavListPtrZavCellManifold& candidates) = 0;
  // Asks about a single manifold where the method above collects all candidates. The answer is a
  // bare bool, so a failure cannot be told from a no; where that matters, call
  // GetContextCandidates and look at its HRESULT.
  virtual bool IsContextCandidate(ZavSoftwareConfiguration* configuration, ZavBody* body,
                                  const ZavDeclarativeManifold* draft, const ZavCellManifold* manifold) = 0;
  // Whether an edit of some faces must leave the top of a stamp where it is; see ZavfynKeepTopUtil.h.
  virtual bool IsATopToKeep(ZavGeoFactory* factory, ZavBody* body, const ZavListPtrZavCellManifold& manifolds,
                            std::unique_ptr<ZavfynAdvancedStampData>& data) = 0;

  // Hands the table a macro that is applied to every row, so a new creator is added by a row
  // alone. Rows follow each other without semicolons, so the macro has to supply them. Agent must
  // be declared above, because a return type is looked up at this point of the class. The order of
  // rows fixes the places in the virtual table: a row inserted or moved shifts those behind it,
  // and programs built earlier would call the wrong method. Every line but the last needs its
  // backslash, and comments inside must be the block kind, since a line comment would swallow the
  // next row.
  ZavIPJexDeclOpeItfBldrMethods(ZAV_INTERFACE_METHOD)
};
