// What callers have at hand when they write the lines of use in our headers: solids, cells, values, and what the lines
// of other headers gave them. Nothing of it is ever defined, as the lines are compiled and not run. Headers stand here
// only for what callers made before: each has to bring along what its own lines need.
#include <fstream>
#include <iostream>
#include <map>
#include <set>

#include "QelCADEdgeFillet.h"
#include "QelCADExtrude.h"
#include "QelCADSketchLine.h"
#include "ZavBodyKernel.h"
#include "ZavRiloShapeTransformFaceOpe.h"
#include "ZavSoftwareConfiguration.h"

// The classes below are only named, which is enough for pointers, references, template arguments
// and even `extern` objects of the class itself. A line of use that calls a member, copies such an
// object or asks its size does not compile until it includes the header that completes the class.
class QelDigitizationProfile;
class QelDigitizationProfileShape;
class QelFeatureDomains;
class QelFeatureSequenceNode;
class QelGeometricEdgeInterface;
class QelGeometricNodeInterface;
class QelGraphDistanceInterface;
class QelMesh;
class QelMeshRegion;
class ZavIPJexFeature;
class ZavHoxFeatSpec;
class ZavIPJexContextualFeatureFollower;
class ZavIPJexTopMultiResult;
class ZavIPJexVirtual;
class ZavMathLine;
class ZavMathStream;
class ZavPJexDefeatureRunOptions;
class ZavRiloShapeBodySystem;
class ZavRiloShapeClashStatus;
class ZavWumBaseServices;
class ZavfynAPSweepableBody;
class ZavfynAutoPartitioningOpe;
class ZavfynAutoPartitioningQualityStatus;

namespace caller {

extern ZavGeoFactory factory;
extern ZavTopData data, topData;
extern ZavSoftwareConfiguration* configuration;
extern ZavDRepBehavior behavior;
extern ZavHoxJournalList journal;
extern ZavRiloShapeTransformFaceOpe* op;

// The star belongs to each name and not to the type, so a name added here without its own star
// would declare a ZavBody object and no pointer.
extern ZavBody *body, *otherBody, *block, *solid, *skin, *blade, *part, *tool, *tube, *rod, *drawing, *line, *sharp,
    *pocket, *target, *mine, *result;
// The parameter names hide the objects `body` and `journal` of this namespace, but only within
// this declaration.
ZavBody* EditMyself(ZavBody* body, ZavHoxJournalList* journal);
// A file that opens both this namespace and `std` finds `left` and `right` twice and does not
// compile where it uses them. The same holds for `next` and `distance` further down.
extern ZavFace *face, *otherFace, *top, *bottom, *side, *ground, *left, *right;
extern ZavEdge *edge, *borderEdge, *otherBorderEdge;
extern ZavVertex* corner;
// A const object at namespace scope needs an initializer unless it is `extern`. The word is
// therefore needed here and at the other const objects even more than elsewhere.
extern const TopoDS_Face red;  // of a shape that a body came from
extern ZavDomain* shell;
extern ZavListPtrZavBody bodies;
extern ZavListPtrZavFace faces;
extern ZavListPtrZavEdge edges, rim;
extern ZavListPtrZavGeometry images;
extern ZavListPtrZavDeclarativeManifold fillets;
extern ZavListPtrZavCellManifold manifolds;
extern ZavListPtrZavCell cells;
extern ZavListPtrZavDomain above;
extern ZavLiveBody* live;
extern ZavCellManifold* manifold;
extern ZavCellManifoldGroup* group;
extern ZavManifoldParameter* parameter;
extern ZavListPtrZavManifoldParameter parameters;
extern ZavIPJexFeature* feature;
extern std::vector<ZavIPJexContextualFeatureFollower*> followers;
extern ZavIPJexContextualFeatureFollower* follower;
extern ZavListPtrZavBoneChamfer chamfers;
extern ZavListPtrZavDynChamferRibbon ribbons;
extern ZavRiloShapeBodySystem before, after;
extern std::shared_ptr<ZavRiloShapeClashStatus> status;
extern ZavIPJexTopMultiResult* results;
extern ZavWumBaseServices services;
extern ZavListPtrZavPersistentFace persistentFaces;
extern ZavListPtrZavFace facesNow;
extern std::unique_ptr<ZavError> why;
extern ZavHoxFeatSpec* spec;
extern ZavIPJexVirtual* object;
// The class may stay incomplete for this declaration. Code that resets or destroys such a pointer
// needs the whole class, as the default deleter does not compile without it.
extern std::unique_ptr<ZavfynAutoPartitioningOpe> next;
extern ZavPJexDefeatureRunOptions* options;
extern ZavfynAPSweepableBody sweepableBody;
extern ZavListPtr<ZavfynAPSweepableBody> volumes;
extern ZavfynAutoPartitioningQualityStatus quality;

extern double radius, length, limit, angle, volume, ahead, behind;
extern bool userWantsToStop, canSweep;
extern std::string bytes, text;
extern std::ofstream file;
extern ZavMathStream stream;
extern ZavMathPoint point, a, b;
extern ZavMathLine axisLine;
extern const ZavMathTransformation outwards, step;
// The list comes by non-const reference, so what is found goes back through it and not through a
// return value.
extern const std::function<void(ZavGeometry&, ZavListPtr<ZavGeometry>&)> findImages;  // of a session

// Trees of features.
extern Eigen::Vector2d from, to;
extern std::shared_ptr<QelCADSketch> profile;
extern std::shared_ptr<QelCADExtrude> pad;
extern std::shared_ptr<QelCADEdgeFillet> fillet;
extern std::shared_ptr<QelDigitizationProfile> outline;
extern std::vector<std::shared_ptr<QelDigitizationProfileShape>> candidates;
// The elements are held by value, so the class must be complete before a line calls a member of
// the vector.
extern std::vector<QelFeatureDomains> domains;
extern std::vector<std::shared_ptr<QelMeshRegion>> partition;
extern QelMesh mesh;
extern std::vector<Eigen::Vector3d> vertices, points;
extern std::vector<std::array<unsigned, 3>> triangles;
extern Eigen::Vector3d center, halfSize;
extern unsigned candidate;
extern double meshArea;
extern std::map<unsigned, std::set<unsigned>> precedence;
double score(const QelFeatureSequenceNode& node);
extern std::shared_ptr<QelGeometricNodeInterface> node, otherNode;
extern std::shared_ptr<QelGeometricEdgeInterface> between;
// Only const methods can be called through this pointer.
extern std::shared_ptr<const QelGraphDistanceInterface> distance;

}  // namespace caller
