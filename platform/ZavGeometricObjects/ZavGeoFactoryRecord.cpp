// How a factory is kept in a file: the kernel's shapes as one block, then tags, names and domains in the order in which
// a walk over the shapes meets the cells.

#include <BRepBuilderAPI_Transform.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <BinTools.hxx>
#include <Standard_Failure.hxx>
#include <Standard_OutOfMemory.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <istream>
#include <iterator>
#include <ostream>
#include <sstream>
#include <string_view>
#include <unordered_set>

#include "CompoundKernel.h"
#include "WellFormedKernel.h"
#include "ZavBodyKernel.h"
#include "ZavCellKernel.h"
#include "ZavError.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavLiveBody.h"
#include "ZavLiveBodyValidityServices.h"
#include "ZavMathStream.h"
#include "ZavSurfaceKernel.h"

namespace {

// Turns the content of a factory into one string of bytes and back. Writer puts out the kernel's
// shapes first and then the data of each body; Reader asks for the same keys in the same order, so
// the two have to change together. Cells are not described one by one: both sides walk the shapes
// alike and match tags by position. A checksum closes the record and is tested before anything is
// interpreted. Reading fills a fresh Kernel, and the former one returns if anything throws.
constexpr int Version = 1;
constexpr char NotValid[] = "NotValid";  // follows a body that has this mark

[[noreturn]] void Refuse(const char* reason) {
  ZavHoxInputError error("DamagedRecord");
  error.AddParameter(reason);
  throw error;
}

// Closes a record. The kernel's reader trusts its input, so nothing gets there that is not as it was written.
std::string Checksum(std::string_view bytes) {
  // This is 64-bit FNV-1a: each byte is mixed in before the multiplication, so the order of the
  // bytes counts too. The sum is appended as its eight bytes lie in memory.
  std::uint64_t sum = 0xcbf29ce484222325u;
  for (const unsigned char byte : bytes) sum = (sum ^ byte) * 0x100000001b3u;
  return {reinterpret_cast<const char*>(&sum), sizeof(sum)};
}

std::string Verified(std::string bytes) {
  // The length without the checksum: 20 bytes leave 12. The minimum keeps the subtraction from
  // wrapping, so 5 bytes leave 0 and are refused, as are 8, which would be a checksum of nothing.
  const size_t size = bytes.size() - std::min(bytes.size(), sizeof(std::uint64_t));
  if (!size || Checksum(std::string_view(bytes).substr(0, size)) != bytes.substr(size)) Refuse("cut off or changed");
  bytes.resize(size);
  return bytes;
}

// Triangles are never written. The kernel's reader would make room for as many as the record says.
bool HasTriangles(const std::string& shapes) {
  // The kernel writes a count as text behind each section name. Its first digit is enough: 0
  // passes, while 12 begins with 1 and counts as triangles. Each occurrence is looked at, not just
  // the first.
  for (const std::string section : {"Polygon3D ", "PolygonOnTriangulations ", "Triangulations "})
    for (size_t at = shapes.find(section); at != shapes.npos; at = shapes.find(section, at + 1))
      if (shapes.compare(at + section.size(), 1, "0") != 0) return true;
  return false;
}

// The kernel's reader makes room for as many poles as it is told to expect. No number in a record can be larger than
// the record. A surface has two degrees, then rows and columns, and so many poles; a curve has one, then poles and
// knots.
class HonestNumbers : public std::stringbuf {
 public:
  explicit HonestNumbers(const std::string& bytes)
      : std::stringbuf(bytes, std::ios::in), _Size(static_cast<std::int64_t>(bytes.size())) {}

 protected:
  // Sees the block reads of the kernel and tells by their length what is being read: two bytes are
  // a degree, four an integer. The check comes before the number is returned, thus before room is
  // made for it.
  std::streamsize xsgetn(char* to, std::streamsize size) override {
    const std::streamsize got = std::stringbuf::xsgetn(to, size);
    // A degree right after another one adds up to two, which marks a surface; after integers it
    // starts a new count at one.
    if (got == sizeof(std::int16_t)) _Degrees = _Counts ? 1 : _Degrees + 1, _Counts = 0;
    std::int32_t number = 0;
    // A read of any length other than two or four, such as a double, ends the run of degrees and
    // integers.
    if (got == sizeof(number))
      std::memcpy(&number, to, sizeof(number)), ++_Counts;
    else if (got != sizeof(std::int16_t))
      _Degrees = _Counts = 0;
    constexpr std::int64_t Pole = 3 * sizeof(double);
    const bool areColumns = _Degrees == 2 && _Counts == 2;
    // With 2400 bytes there is room for 100 poles of 24 bytes each: 10 rows and 10 columns pass,
    // 10 rows and 11 columns are refused. The product is formed in 64 bits because _Last is that
    // wide.
    if (number > _Size || (areColumns && number * _Last > _Size / Pole)) Refuse("a number beyond its size");
    _Last = number;
    return got;
  }

 private:
  const std::int64_t _Size;
  int _Degrees = 0, _Counts = 0;  // that follow each other
  std::int64_t _Last = 0;
};

// Gives the direct parts only, in the order in which they were added. The matching of tags by
// position rests on that order.
std::vector<TopoDS_Shape> PartsOf(const TopoDS_Shape& compound) {
  std::vector<TopoDS_Shape> parts;
  for (TopoDS_Iterator each(compound); each.More(); each.Next()) parts.push_back(each.Value());
  return parts;
}

}  // namespace

class ZavGeoFactory::Writer {
 public:
  explicit Writer(const ZavGeoFactory& factory) : _Factory(*factory._Kernel) {
    factory.GetBodies(_Bodies);
    _Bodies.Remove(_Factory.leftOutOfRecords);
    // Shells are made by the first question; they shall have their tags before any is written.
    ZavListPtrZavDomain domains, shells;
    for (const ZavBody* body : _Bodies) body->GetDomains(3, 3, domains);
    for (const ZavDomain* domain : domains) domain->GetShells(shells);
  }

  std::string GetBytes() {
    _Stream.OpenWriteStreamHeader(Version, "Factory");
    _Stream.WriteDouble(_Factory.tolerance.GetResolution(), "Resolution");
    // The shells made in the constructor are already counted here. On reading, EndReading gets
    // this number back.
    _Stream.WriteULong(_Factory.lastTag, "LastTag");
    WriteShapes();
    for (const ZavBody* body : _Bodies) WriteBody(*body);
    // Comes last because the reader takes it up only when all bodies exist and have their tags.
    ZavLiveBody::Write(_Bodies, _Stream);
    _Stream.CloseWriteStreamHeader();
    return _Stream.GetBytes();
  }

 private:
  void WriteShapes() {
    std::vector<TopoDS_Shape> bodies, surfaces, curves;
    std::vector<std::int64_t> surfaceTags, curveTags;
    // A body without a shape still takes its place, as an empty compound, so that shapes and
    // bodies pair up by position. ReadBody recognises it again.
    for (const ZavBody* body : _Bodies)
      bodies.push_back(ZavShapeOf(*body).IsNull() ? CompoundOf({}) : ZavShapeOf(*body));
    // The kernel's writer takes shapes only, so a surface travels in a face without loops and a
    // curve in an edge without vertices.
    for (const Kernel::Entry& entry : _Factory.registry) {
      if (const ZavSurface* surface = ZavCast<ZavSurface>(entry.object)) {
        TopoDS_Face face;
        BRep_Builder().MakeFace(face, surface->GetKernel().surface, Precision::Confusion());
        surfaces.push_back(face);
        surfaceTags.push_back(surface->GetTag());
      } else if (const ZavCurve* curve = ZavCast<ZavCurve>(entry.object)) {
        TopoDS_Edge edge;
        BRep_Builder().MakeEdge(edge, curve->GetKernel().curve, Precision::Confusion());
        curves.push_back(edge);
        curveTags.push_back(curve->GetTag());
      }
    }
    std::ostringstream bytes;
    // Bodies, surfaces and curves are written in one go, so whatever they share is stored once and
    // is shared again after reading. The two false arguments leave out triangles and normals,
    // which HasTriangles relies on.
    BinTools::Write(CompoundOf({CompoundOf(bodies), CompoundOf(surfaces), CompoundOf(curves)}), bytes, false, false,
                    BinTools_FormatVersion_CURRENT);
    _Stream.WriteString(bytes.str(), "Shapes");
    _Stream.WriteTags(surfaceTags, "Surfaces");
    _Stream.WriteTags(curveTags, "Curves");
  }

  void WriteBody(const ZavBody& body) {
    _Stream.WriteObject(&body, "Body");
    _Stream.WriteString(body.GetName(), "Name");
    _Stream.WriteBoolean(body.IsCompleted(), "Completed");
    ZavListPtrZavCell cells;
    // ReadBody asks the rebuilt body the same question and hands out the tags in the order that
    // comes back.
    body.GetAllCells(-1, cells);
    std::vector<std::int64_t> geometries;
    // Runs parallel to the cells; 0 stands for a cell without geometry.
    for (const ZavCell* cell : cells)
      geometries.push_back(cell->GetKernel().geometry ? cell->GetKernel().geometry->GetTag() : 0);
    _Stream.WriteObjects(cells, "Cells");
    _Stream.WriteTags(geometries, "Geometries");
    _Stream.WriteLong(body.GetNbDomains(), "Domains");
    for (int i = 1; i <= body.GetNbDomains(); ++i) WriteDomain(*body.GetDomain(i));
    // Written only if it is not zero, so the reader has to look ahead for the key.
    if (const int status = ZavLiveBodyValidityServices::GetStatus(&body)) _Stream.WriteLong(status, NotValid);
  }

  void WriteDomain(const ZavDomain& domain) {
    _Stream.WriteObject(&domain, "Domain");
    // A domain that several bodies use is written in full the first time; after that its tag alone
    // stands for it.
    if (!_Written.insert(&domain).second) return;
    ZavListPtrZavCell cells;
    ZavListValShort orientations;
    for (int i = 1; i <= domain.GetNbCells(); ++i) {
      cells.Append(domain.GetCell(i));
      orientations.Append(domain.GetOrientation(domain.GetCell(i)));
    }
    ZavListPtrZavDomain shells;
    domain.GetShells(shells);
    _Stream.WriteLong(domain.GetType(), "Type");
    _Stream.WriteObjects(cells, "Cells");
    _Stream.Write(orientations, "Orientations");
    _Stream.WriteObjects(shells, "Shells");
  }

  const Kernel& _Factory;
  ZavListPtrZavBody _Bodies;
  ZavMathStream _Stream;
  std::unordered_set<const ZavDomain*> _Written;
};

class ZavGeoFactory::Reader {
 public:
  Reader(ZavGeoFactory& factory, std::string bytes, double scale)
      : _Factory(*factory._Kernel), _Stream(std::move(bytes)) {
    _Factory.readScale = scale;
  }

  void Read() {
    _Stream.OpenReadStreamHeader(Version, "Factory");
    double resolution = 0;
    std::uint64_t lastTag = 0;
    _Stream.ReadDouble(resolution, "Resolution");
    _Stream.ReadULong(lastTag, "LastTag");
    // Put as a negation so that a value that is not a number is refused along with zero and
    // negative ones.
    if (!(resolution > 0)) Refuse("no resolution");
    _Factory.tolerance = ZavTolerance(resolution);
    _Factory.BeginReading();
    ZavListPtrZavBody bodies;
    // ReadShapes runs once, before the first ReadBody, and takes the shapes and the tags of
    // surfaces and curves off the stream, which then stands at the first body.
    for (const TopoDS_Shape& shape : ReadShapes()) bodies.Append(ReadBody(shape));
    if (!_Factory.EndReading(lastTag)) Refuse("tags that do not fit");
    ZavLiveBody::Read(bodies, _Stream);
    _Stream.CloseReadStreamHeader();
  }

 private:
  std::vector<TopoDS_Shape> ReadShapes() {
    std::string bytes;
    _Stream.ReadString(bytes, "Shapes");
    if (HasTriangles(bytes)) Refuse("shapes of another kind");
    HonestNumbers numbers(bytes);
    std::istream stream(&numbers);
    // With badbit among them, an error thrown by HonestNumbers also leaves the stream's read
    // instead of only setting its state.
    stream.exceptions(std::ios::failbit | std::ios::badbit);  // else the kernel reads on beyond the end
    TopoDS_Shape all;
    BinTools::Read(all, stream);
    if (!IsWellFormed(all)) Refuse("shapes that do not hang together");
    if (_Factory.readScale != 1 && !all.IsNull()) {
      gp_Trsf enlargement;
      enlargement.SetScaleFactor(_Factory.readScale);
      // The whole compound is transformed at once, so shared parts stay shared. The scale goes
      // into the geometry and not into a location, since cells are told apart by the kernel's
      // shared part alone.
      all = BRepBuilderAPI_Transform(all, enlargement, true).Shape();
    }
    const std::vector<TopoDS_Shape> parts = PartsOf(all);
    if (parts.size() != 3) Refuse("shapes of another kind");
    const std::vector<TopoDS_Shape> surfaces = PartsOf(parts[1]), curves = PartsOf(parts[2]);
    // Surfaces and curves get their tags before any body is read, because SetGeometry looks them
    // up by tag.
    Tag(surfaces, _Stream.ReadTags("Surfaces"), [&](const TopoDS_Shape& face) -> ZavGeometry* {
      return _Factory.NewSurface(BRep_Tool::Surface(TopoDS::Face(face)));
    });
    Tag(curves, _Stream.ReadTags("Curves"), [&](const TopoDS_Shape& edge) -> ZavGeometry* {
      double low, high;
      return _Factory.NewCurve(BRep_Tool::Curve(TopoDS::Edge(edge), low, high));
    });
    return PartsOf(parts[0]);
  }

  // Gives objects the tags that they had.
  template <class Parts, class Make>
  void Tag(const Parts& parts, const std::vector<std::int64_t>& tags, Make make) {
    // Equal numbers are a precondition of the loop, which moves through the tags without testing
    // for their end.
    if (static_cast<size_t>(std::distance(parts.begin(), parts.end())) != tags.size()) Refuse("wrong number of tags");
    auto tag = tags.begin();
    for (const auto& part : parts) {
      ZavGeometry* object = make(part);
      if (!object || *tag <= 0) Refuse("object without tag");
      // While reading, new objects have no tag. One that has a tag was met before, such as a face
      // between two bodies: if it got 12 with the first body, the second must name 12 as well.
      if (!object->GetTag()) {
        _Factory.SetTag(object, *tag);
        _Objects[*tag] = object;
      }
      if (static_cast<std::int64_t>(object->GetTag()) != *tag) Refuse("object with two tags");
      ++tag;
    }
  }

  template <class T>
  T* Find(std::int64_t tag) const {
    const auto found = _Objects.find(tag);
    // The cast makes a tag of the wrong kind, say a curve where a surface is due, fail like an
    // unknown one.
    T* object = found == _Objects.end() ? nullptr : ZavCast<T>(found->second);
    if (!object) Refuse("tag of no object");
    return object;
  }

  std::int64_t ReadTag(const char* key) {
    std::uint64_t tag = 0;
    _Stream.ReadULong(tag, key);
    // A value too large for the signed type turns negative, which Tag refuses and Find does not
    // know.
    return static_cast<std::int64_t>(tag);
  }

  ZavBody* ReadBody(const TopoDS_Shape& shape) {
    const std::int64_t tag = ReadTag("Body");
    std::string name;
    bool completed = false;
    _Stream.ReadString(name, "Name");
    _Stream.ReadBoolean(completed, "Completed");
    ZavBody* body = _Factory.Create<ZavBody>(name);
    Tag(ZavListPtrZavBody{body}, {tag}, [](ZavBody* each) { return each; });
    // An empty compound is what WriteShapes puts in for a body without a shape, so the body stays
    // without one.
    if (shape.ShapeType() != TopAbs_COMPOUND || TopoDS_Iterator(shape).More()) body->GetKernel().shape = shape;
    body->TakeCells();

    ZavListPtrZavCell cells;
    body->GetAllCells(-1, cells);
    // The cells exist only after TakeCells; their tags then follow in the order of the walk.
    Tag(cells, _Stream.ReadTags("Cells"), [](ZavCell* cell) { return cell; });
    const std::vector<std::int64_t> geometries = _Stream.ReadTags("Geometries");
    if (static_cast<int>(geometries.size()) != cells.Size()) Refuse("wrong number of geometries");
    for (int i = 1; i <= cells.Size(); ++i)
      if (geometries[i - 1]) SetGeometry(*cells[i], geometries[i - 1]);
    std::int32_t domains = 0;
    _Stream.ReadLong(domains, "Domains");
    for (int i = 0; i < domains; ++i) body->AddDomain(ReadDomain());
    std::int32_t status = 0;
    if (_Stream.IsNext(NotValid) && _Stream.ReadLong(status, NotValid))
      ZavLiveBodyValidityServices::SetNotValid(body, status);
    // Set last and directly, so that the mark read from the record is the one that stays.
    body->GetKernel().completed = completed;
    return body;
  }

  void SetGeometry(ZavCell& cell, std::int64_t tag) {
    if (cell.GetDimension() == 2) {
      ZavSurface* surface = Find<ZavSurface>(tag);
      // The cell gets the tagged surface, and the table by values now leads to it as well, so that
      // a search for the same key ends at this object. The curves below are handled alike, by
      // address.
      cell.GetKernel().geometry = _Factory.surfaces[Kernel::KeyOf(surface->GetKernel().surface)] = surface;
    } else {
      ZavCurve* curve = Find<ZavCurve>(tag);
      cell.GetKernel().geometry = _Factory.curves[curve->GetKernel().curve.get()] = curve;
    }
  }

  ZavDomain* ReadDomain() {
    const std::int64_t tag = ReadTag("Domain");
    // Known already, so only the tag was written and nothing more may be read for it.
    if (_Objects.count(tag)) return Find<ZavDomain>(tag);
    std::int32_t type = 0;
    _Stream.ReadLong(type, "Type");
    if (!ZavIsATypeOf(type, ZavTypeId_Domain)) Refuse("domain of no kind");
    ZavDomain* domain = _Factory.Create<ZavDomain>(type);
    Tag(ZavListPtrZavDomain{domain}, {tag}, [](ZavDomain* each) { return each; });
    const std::vector<std::int64_t> cells = _Stream.ReadTags("Cells");
    ZavListValShort orientations;
    _Stream.Read(orientations, "Orientations");
    if (static_cast<int>(cells.size()) != orientations.Size()) Refuse("wrong number of orientations");
    for (size_t i = 0; i < cells.size(); ++i) {
      ZavCell* cell = Find<ZavCell>(cells[i]);
      // Find accepts a cell of any dimension, so a vertex in a domain of faces has to be caught
      // here.
      if (cell->GetDimension() != domain->GetDimension()) Refuse("cell of another dimension");
      // The vector counts from 0 and the list from 1.
      domain->AddCell(cell, orientations[static_cast<int>(i) + 1]);
    }
    ZavListPtrZavDomain shells;
    // Shells are derived from the cells and not read, so all cells must be in before this call;
    // the record only supplies their tags.
    domain->GetShells(shells);
    Tag(shells, _Stream.ReadTags("Shells"), [](ZavDomain* shell) { return shell; });
    return domain;
  }

  Kernel& _Factory;
  ZavMathStream _Stream;
  std::unordered_map<std::int64_t, ZavGeometry*> _Objects;
};

void ZavGeoFactory::Write(std::ostream& stream) const {
  std::string bytes = Writer(*this).GetBytes();
  bytes += Checksum(bytes);
  stream.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  // Flushing first brings out a failure that would otherwise wait in the buffer.
  if (!stream.flush()) throw ZavError("CannotWriteModel");
}

void ZavGeoFactory::Read(std::istream& stream, double scale) {
  // Entries of removed objects are null and do not count, so a factory that has been emptied can
  // be read into.
  for (const Kernel::Entry& entry : _Kernel->registry)
    if (entry.object) throw ZavHoxInputError("FactoryInUse");
  // Reader works on whatever _Kernel points to, so the fresh one has to be in place before it is
  // made. From then on `before` holds the old one, which goes on success.
  std::unique_ptr<Kernel> before = std::make_unique<Kernel>(*this, GetResolution());
  std::swap(_Kernel, before);
  // Standard_OutOfMemory is itself a Standard_Failure and has to be caught first. Reader is a
  // temporary and is gone before a handler drops the kernel that it refers to. Errors from Refuse
  // reach the last handler and keep their reason.
  try {
    Reader(*this, Verified(std::string(std::istreambuf_iterator<char>(stream), {})), scale).Read();
  } catch (const Standard_OutOfMemory&) {
    _Kernel = std::move(before);
    Refuse("more than fits into memory");
  } catch (const Standard_Failure&) {
    _Kernel = std::move(before);
    Refuse("shapes that the kernel cannot read");
  } catch (const std::ios::failure&) {
    _Kernel = std::move(before);
    Refuse("shapes that end too early");
  } catch (const std::bad_alloc&) {
    _Kernel = std::move(before);
    Refuse("more than fits into memory");
  } catch (...) {
    _Kernel = std::move(before);
    throw;
  }
}
