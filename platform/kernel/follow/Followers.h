#pragma once
// Round faces on their way after a changed one, as TangencyKernel looks for their places.

#include <Eigen/Dense>

#include "ChangeKernel.h"
#include "ContactKernel.h"
#include "DriftKernel.h"
#include "KernelBasics.h"

inline namespace kernel {

// What is unknown of each: a shift, how much wider a torus gets, and how much thicker its tube.
constexpr int UNKNOWNS = 5;
using Unknowns = Eigen::Matrix<double, UNKNOWNS, 1>;

// What is allowed to keep edges smooth; each step includes those before it.
enum class Freedom {
  Fillets,   // the round neighbours and what continues them shift
  Widening,  // tori get wider
  Supports,  // other round faces that they touch go along
  Ends,      // round ends between two sides get wider, with all that turns around their axis
  Radii,     // tubes get thicker
};

// How faces touched before the change, which every try asks for at every step.
class OldContacts {
 public:
  struct Place {
    Contact contact;
    Tube ball;       // or the place itself
    double gap = 0;  // between that and the other face: what did not quite touch need not do so now
  };
  explicit OldContacts(FaceChanges& changes) : _Changes(changes) {}
  const Place& At(int link, double fraction);

 private:
  FaceChanges& _Changes;
  std::map<std::pair<int, double>, Place> _Known;
};

class Followers {
 public:
  // With patches, free-form faces between fillets ask for nothing and are shaped anew in the end. Without them, these
  // may pull along what lies behind.
  Followers(FaceChanges& changes, OldContacts& contacts, Freedom freedom, bool withPatches, bool mayPull)
      : _Changes(changes), _Contacts(contacts), _Freedom(freedom), _WithPatches(withPatches), _MayPull(mayPull) {}
  ~Followers() {
    if (_Done) return;
    for (const auto& [face, drift] : _Drifts) _Changes.Drop(face);
    for (int face : _Grown) _Changes.Drop(face);
  }

  bool Find();
  bool HaveUnfitPatches() const { return _HasUnfitPatches; }  // though all else has found its place
  bool AreHopeless() const { return _AreHopeless; }           // whatever else is allowed
  bool HavePulled() const { return _HavePulled; }             // though they were not to

 private:
  struct Row {
    double misfit = 0;
    int link = 0;
    bool continues = false;                        // one face runs on in the other
    std::vector<std::pair<int, Unknowns>> slopes;  // by face
  };

  bool IsPatch(int face);
  bool IsBend(int face);
  bool AddFor(const std::vector<Row>& rows, const std::vector<double>& rest, double least);
  void GoOn(std::map<int, Unknowns>& moves);
  bool Bend(const std::vector<Row>& rows, const std::vector<double>& rest, double least);
  bool FitPatches();
  bool PartFromRounds();
  bool PullThroughFreeForms() const;
  double FarthestOf(int face);
  bool Finish(double misfit);
  void KeepHalvesAlike();
  void TakePiecesAlong();
  void Add(int face, int link);
  void WidenWith(int neighbour, int ring, const gp_Pnt& point);
  bool MayFollow(int face, int other, bool continues) const;  // its neighbour
  int OtherPieceOf(int face) const;
  bool Grow(int face, int link);
  int LeadOf(int face) const {
    if (const auto found = _Leads.find(face); found != _Leads.end()) return found->second;
    const auto piece = _Pieces.find(face);
    return piece == _Pieces.end() ? face : piece->second;
  }
  std::set<int> PiecesOf(int face) const;  // all that continues it on its surface
  double TurnOf(int face);
  double SweepOf(int face);
  bool IsEnd(int face);
  void Turn(int lead);
  Unknowns Slope(int face, const gp_Pnt& at, const gp_Vec& direction, double thickness);
  void AddRows(int link, double fraction, std::vector<Row>& rows);
  struct CornerContact {
    int side, border, link;  // a border of the ball and one of the side that end there
    double fraction;         // of the latter
    double off;              // from the side to the centre of the ball, before the change
  };
  std::vector<CornerContact> ContactsInCorners(int ball);
  void AddBallsInCorners();
  void AddCornerRows(int ball, std::vector<Row>& rows);
  struct LedgeContact {
    int side, round, border;  // the latter between the round and the ledge
    double fraction, off;     // from the side, before the change
  };
  bool IsCarried(int face) const { return _Changes.Of(face) || _Changes.bevels.contains(face); }
  bool HasLostContact(int round, int border, int side, int edge);
  bool MayReachOverLedge(int side, int round);
  bool BendsAlong(int border, double fraction, const gp_Vec& out, const gp_Vec& level);
  std::vector<LedgeContact> ContactsOverLedge(int side, int round, int border);
  std::vector<LedgeContact> ContactsBehind(int ledge, int edge, int side);
  void AddRoundsOverLedges();
  bool IsOverLedge(int face) const;
  void AddLedgeRows(std::vector<Row>& rows);
  std::vector<Row> Rows();
  void Solve(const std::vector<Row>& rows, std::map<int, Unknowns>& moves, std::vector<double>& rest) const;

  FaceChanges& _Changes;
  OldContacts& _Contacts;
  Freedom _Freedom;
  bool _WithPatches, _MayPull;
  std::map<int, Drift> _Drifts;
  std::set<int> _Grown;
  std::vector<LedgeContact> _OverLedges;
  std::set<int> _Bent;         // round faces that become patches
  std::map<int, int> _Pieces;  // of parted rounds, with the ones that they go with
  std::map<int, int> _Leads;   // of faces around one axis that go as one; the move of the lead counts for all
  bool _Done = false, _HasUnfitPatches = false, _AreHopeless = false, _HavePulled = false;
};

}  // namespace kernel
