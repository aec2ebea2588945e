/*
 * Turns geometry into polygons and lines and writes them as a model with materials, a vector
 * picture and, where annotations exist, a text list. VekOzmWriteDisplay picks the objects, meshes
 * them and sets their colours; WriteModel and Picture then work on the same meshes. Picture first
 * measures the projected points, because the scale and each later position depend on that box,
 * then collects shapes and texts, and sorts the shapes only when it is written. The table's lock
 * is held just while tags or annotations are copied.
 */
#include "VekOzmDebugDisplay.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <set>
#include <string>
#include <vector>

#include "VekDisplayMesh.h"
#include "VekDisplayTable.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryContainer.h"
#include "VekMathBox.h"
#include "VekMathVector.h"
#include "VekOzmDebug.h"
#include "VekPaintOrder.h"
#include "VekPlacesInSpace.h"
#include "VekReportIf.h"

namespace {

// With a decimal point in any locale, because viewers read no commas.
std::string Write(double value, int digits, std::chars_format format = std::chars_format::general) {
  char text[400];  // room for the largest number
  return std::string(text, std::to_chars(text, text + sizeof text, value, format, digits).ptr);
}
std::string WriteFixed(double value, int decimals) { return Write(value, decimals, std::chars_format::fixed); }
template <class Triple>
std::string WriteThree(const Triple& x, int digits) {
  return Write(x[0], digits) + " " + Write(x[1], digits) + " " + Write(x[2], digits);
}

template <class... T>
std::string Print(const char* format, T... values) {
  // Longer results are cut at 255 characters, so this is for short formats. Numbers with decimals
  // belong to Write, since snprintf follows the locale.
  char text[256];
  std::snprintf(text, sizeof text, format, values...);
  return text;
}

void WriteFile(const std::string& path, const std::string& text) {
  std::ofstream file(path, std::ios::binary | std::ios::trunc);
  file << text;
  file.close();
  // Tested after closing, because buffered text may fail to reach the disk only then; a failed
  // opening shows up here too.
  if (!file) VekGeometricObjectsInputError::Raise(("This file cannot be written: \"" + path + "\"").c_str());
}

// One hexadecimal digit is enough for 0 to 15, and the fixed width keeps names distinct: 15, 0, 10
// gives colour_f0a.
std::string NameMaterial(const int rgb[3]) { return Print("colour_%x%x%x", rgb[0], rgb[1], rgb[2]); }

void WriteModel(const std::string& path, const std::vector<VekDisplayMesh>& meshes) {
  // Without a slash find_last_of gives npos, and npos + 1 wraps to 0, so the whole path is the
  // name.
  const std::string file = path.substr(path.find_last_of('/') + 1);
  std::string model = "mtllib " + file + ".mtl\n", materials;
  std::set<std::string> known;
  // The format numbers points from 1 through the whole file, while meshes count their own from 0.
  // After a first mesh of 6 points base is 7, so corner 0 of the second is written as 7.
  int base = 1;
  for (const VekDisplayMesh& mesh : meshes) {
    const std::string material = NameMaterial(mesh.rgb);
    if (known.insert(material).second)
      materials += "newmtl " + material + "\nKd " +
                   WriteThree(VekMathVector(mesh.rgb[0], mesh.rgb[1], mesh.rgb[2]) / 15, 3) + "\n";
    model += "g " + mesh.name + "\nusemtl " + material + "\n";
    for (const VekMathPoint& p : mesh.points) model += "v " + WriteThree(p, 9) + "\n";
    const auto append = [&](const char* what, const std::vector<int>& corners) {
      model += what;
      for (const int corner : corners) model += " " + std::to_string(base + corner);
      model += "\n";
    };
    for (const std::vector<int>& line : mesh.lines) append("l", line);
    for (const std::vector<int>& facet : mesh.facets) append("f", facet);
    base += static_cast<int>(mesh.points.size());
  }
  WriteFile(path + ".obj", model);
  WriteFile(path + ".mtl", materials);
}

// The picture: seen from a corner of the box, without perspective, near parts over far ones, texts over everything.
class Picture {
 public:
  Picture(const std::vector<VekDisplayMesh>& meshes, const std::vector<VekOzmAnnotation>& notes) {
    for (const VekDisplayMesh& mesh : meshes)
      for (const VekMathPoint& point : mesh.points) {
        const VekMathVector seen = See(point);
        for (int k = 0; k < 2; ++k) low_[k] = std::min(low_[k], seen[k]), high_[k] = std::max(high_[k], seen[k]);
      }
    if (low_[0] > high_[0]) low_[0] = low_[1] = high_[0] = high_[1] = 0;  // nothing to see
    // The longer side becomes 1000 units: an extent of 10 by 5 gives scale 100 and, with margins,
    // a picture of 1080 by 580. The tiny lower bound prevents a division by zero.
    scale_ = kSize / std::max({high_[0] - low_[0], high_[1] - low_[1], 1e-300});
    for (const VekDisplayMesh& mesh : meshes) Add(mesh);
    AddVectors(meshes);
    for (const VekOzmAnnotation& note : notes)
      if (note.symbol < 0) AddText(note);
  }

  std::string Write() {
    const double width = (high_[0] - low_[0]) * scale_ + 2 * kMargin,
                 height = (high_[1] - low_[1]) * scale_ + 2 * kMargin;
    std::string text = Print("<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 %.0f %.0f\">\n", width, height) +
                       "<rect width=\"100%\" height=\"100%\" fill=\"white\"/>\n" +
                       "<g stroke-linejoin=\"round\" stroke-linecap=\"round\">\n";
    for (const int i : VekFindPaintOrder(shapes_)) text += paint_[static_cast<size_t>(i)];
    return text + "</g>\n<g font-family=\"sans-serif\" font-size=\"17\" text-anchor=\"middle\">\n" + texts_ +
           "</g>\n</svg>\n";
  }

 private:
  static constexpr double kSize = 1000, kMargin = 40;

  // The axes are perpendicular and of length 1, so depth has the unit of the model. Vertical lines
  // stay vertical, since right has no z part.
  static VekMathVector See(const VekMathPoint& p) {  // to the right, up, towards the eye
    static const VekMathVector eye = VekMathVector(1, -1.6, 1.1) / VekMathVector(1, -1.6, 1.1).Norm();
    static const VekMathVector right = (VekMathVector(0, 0, 1) ^ eye) / (VekMathVector(0, 0, 1) ^ eye).Norm();
    static const VekMathVector up = eye ^ right;
    const VekMathVector v(p[0], p[1], p[2]);
    return {v * right, v * up, v * eye};
  }

  // SVG counts y downwards, hence the distance from the upper limit. The space at the end lets
  // places be strung together.
  std::string Place(const VekMathVector& seen) const {
    return WriteFixed((seen[0] - low_[0]) * scale_ + kMargin, 1) + "," +
           WriteFixed((high_[1] - seen[1]) * scale_ + kMargin, 1) + " ";
  }

  void Add(const VekDisplayMesh& mesh) {
    std::vector<VekMathVector> seen;
    for (const VekMathPoint& point : mesh.points) seen.push_back(See(point));
    for (const std::vector<int>& facet : mesh.facets) {
      std::string corners;
      VekSeenShape shape;
      for (const int corner : facet) {
        corners += Place(seen[static_cast<size_t>(corner)]);
        shape.corners.push_back(seen[static_cast<size_t>(corner)]);
      }
      const VekMathVector &a = seen[static_cast<size_t>(facet[0])], &b = seen[static_cast<size_t>(facet[1])],
                          &c = seen[static_cast<size_t>(facet[2])];
      const VekMathVector normal = (b - a) ^ (c - a);
      const double length = normal.Norm();
      // The absolute value makes the shade independent of the facet's orientation. The weighted
      // sum reaches at most the root of 1.16, about 1.077 times length, so light runs from 0.55 to
      // just under 1; a facet that faces the eye gets about 0.97.
      const double light =
          mesh.isPoint || length == 0 ? 1 : 0.55 + 0.45 * std::fabs(normal[2] + 0.4 * normal[1]) / length / 1.08;
      const std::string colour = Colour(mesh.rgb, std::min(light, 1.0));
      // A stroke in the fill's colour closes the fine gaps between neighbouring facets. Endless
      // shapes go without, as strokes would show up as lines in the transparent area.
      const std::string paint =
          mesh.isEndless ? "\" fill-opacity=\"0.35\"/>\n" : "\" stroke=\"" + colour + "\" stroke-width=\"0.6\"/>\n";
      shapes_.push_back(std::move(shape));
      paint_.push_back("<polygon points=\"" + corners + "\" fill=\"" + colour + paint);
    }
    const double nearer = 4 / scale_;  // facets lie off the surface by less
    const bool isBorder = !mesh.facets.empty();
    const std::string stroke = "\" fill=\"none\" stroke=\"" + Colour(mesh.rgb, isBorder ? 0.45 : 1) +
                               "\" stroke-width=\"" + (isBorder ? "0.8" : "2") + "\"/>\n";
    // Each piece is a shape of its own, so that one curve can pass in front of a surface and
    // behind it.
    for (const std::vector<int>& line : mesh.lines)
      for (size_t i = 1; i < line.size(); ++i) {
        const VekMathVector &a = seen[static_cast<size_t>(line[i - 1])], &b = seen[static_cast<size_t>(line[i])];
        shapes_.push_back({{a, b}, nearer});
        paint_.push_back("<polyline points=\"" + Place(a) + Place(b) + stroke);
      }
  }

  // Tangents and normals are drawn at a length that is often too short to be seen. A short straight line with a free
  // end goes on as a dashed ray, so that its place and direction can be read; an edge of a figure has no free end.
  void AddVectors(const std::vector<VekDisplayMesh>& meshes) {
    constexpr double kShort = 15, kRay = 60;
    // Straight means that the way along the points is no longer than the distance of the ends, up
    // to rounding. A closed curve fails, as its ends coincide.
    const auto isLine = [](const VekDisplayMesh& mesh) {
      if (mesh.lines.size() != 1 || !mesh.facets.empty() || mesh.points.size() < 2) return false;
      double path = 0;
      for (size_t i = 1; i < mesh.points.size(); ++i) path += mesh.points[i].DistanceTo(mesh.points[i - 1]);
      return path <= (1 + 1e-6) * mesh.points.front().DistanceTo(mesh.points.back());
    };
    std::vector<VekMathPoint> ends;  // of all curves
    VekPlacesInSpace places;
    for (const VekDisplayMesh& mesh : meshes)
      if (mesh.lines.size() == 1 && mesh.facets.empty())
        for (const int end : {mesh.lines[0].front(), mesh.lines[0].back()})
          ends.push_back(mesh.points[static_cast<size_t>(end)]), places.Add(ends.back());
    constexpr double kSame = 0.1;
    // The line's own end is counted too, so 1 means free. Distances are taken in space: ends that
    // merely coincide in the picture do not count.
    const auto isFree = [&](const VekMathPoint& tip) {
      int count = 0;
      places.VisitNear(tip, kSame / scale_, [&](size_t i) { count += ends[i].DistanceTo(tip) * scale_ <= kSame; });
      return count < 2;
    };
    for (const VekDisplayMesh& mesh : meshes) {
      if (!isLine(mesh)) continue;
      const VekMathPoint &foot = mesh.points.front(), &tip = mesh.points.back();
      const double length = foot.DistanceTo(tip);
      if (length == 0 || length * scale_ > kShort || !isFree(tip)) continue;
      // The ray starts at the foot and is 60 units long before projection: a line of 10 units is
      // stretched 6 times. It goes to texts_ and so lies over all shapes.
      const VekMathVector a = See(foot), b = See(foot + (tip - foot) * (kRay / (scale_ * length)));
      const std::string colour = Colour(mesh.rgb, 1);
      texts_ += "<polyline points=\"" + Place(a) + Place(b) + "\" fill=\"none\" stroke=\"" + colour +
                "\" stroke-width=\"2\" stroke-dasharray=\"5 3\"/>\n";
    }
  }

  void AddText(const VekOzmAnnotation& note) {
    const VekMathVector seen = See(VekMathPoint(note.position[0], note.position[1], note.position[2]));
    std::string text;
    for (const char* c = note.text.ConvertToChar(); *c; ++c)
      text += *c == '<' ? "&lt;" : *c == '&' ? "&amp;" : std::string(1, *c);
    // A dark rim keeps light colours readable on white.
    texts_ += "<text x=\"" + WriteFixed((seen[0] - low_[0]) * scale_ + kMargin, 1) + "\" y=\"" +
              WriteFixed((high_[1] - seen[1]) * scale_ + kMargin, 1) + "\" fill=\"" + Colour(note.rgb, 1) +
              "\" stroke=\"#404040\" stroke-width=\"3\" paint-order=\"stroke\">" + text + "</text>\n";
  }

  // The factor 17 maps 15 to 255. With light 0.45 white becomes 114.75, rounded to 115, thus
  // #737373. The light must stay within 0 and 1, or a value needs more than two digits.
  static std::string Colour(const int rgb[3], double light) {
    int value[3];
    for (int k = 0; k < 3; ++k) value[k] = static_cast<int>(std::lround(17 * rgb[k] * light));
    return Print("#%02x%02x%02x", value[0], value[1], value[2]);
  }

  // Low above high marks an empty box. scale_ starts without a value, so Place must not be called
  // before the constructor has set it.
  double low_[2] = {1e300, 1e300}, high_[2] = {-1e300, -1e300}, scale_;
  // Entry i here and entry i of paint_ belong together, so both must grow in the same step.
  std::vector<VekSeenShape> shapes_;
  std::vector<std::string> paint_;  // how each of them is drawn
  std::string texts_;               // painted last
};

std::string WriteAnnotations(const std::vector<VekOzmAnnotation>& notes) {
  std::string text;
  for (const VekOzmAnnotation& note : notes) {
    text += "object " + std::to_string(note.tag) + " " + note.name.ConvertToChar();
    text += " at " + WriteThree(note.position, 7) +
            Print(" colour %d %d %d layer %d ", note.rgb[0], note.rgb[1], note.rgb[2], note.layer);
    text +=
        note.symbol < 0 ? "text " + std::string(note.text.ConvertToChar()) : "symbol " + std::to_string(note.symbol);
    text += "\n";
  }
  return text;
}

}  // namespace

int VekOzmWriteDisplay(VekGeoFactory* factory, const VekUnicodeString& path, const VekListPtrVekGeometry* objects) {
  if (VekReportIf(!factory)) return 0;
  VekDisplayTable* const table = VekGeometryContainer::Of(factory)->GetDisplay(false);
  std::vector<const VekGeometry*> visible;
  if (objects) {
    // A given list overrides visibility. Null entries and those with a state other than 0 are
    // skipped, but an object listed twice is drawn and counted twice.
    for (int i = 1; i <= objects->Size(); ++i)
      if ((*objects)[i] && (*objects)[i]->GetState() == 0) visible.push_back((*objects)[i]);
  } else if (table) {
    std::vector<uint32_t> tags;
    {
      const std::lock_guard guard(table->mutex);
      for (const auto& [tag, look] : table->looks)
        if (look.shown) tags.push_back(tag);
    }
    // Looked up after the lock is released; a tag whose object is not found is passed over.
    for (const uint32_t tag : tags)
      if (const VekGeometry* const object = VekGeometryContainer::Of(factory)->Find(tag)) visible.push_back(object);
  }

  VekMathBox view;
  // Only bounded objects shape the view that the meshes are made for; the extent of an endless one
  // would dwarf the rest.
  for (const VekGeometry* const object : visible) {
    VekMathBox box;
    object->GetBoundingBox(box);
    if (!box.IsEmpty() && !VekIsEndless(object)) view.AddInside(box);
  }
  std::vector<VekDisplayMesh> meshes;
  int drawn = 0;
  for (const VekGeometry* const object : visible) {
    const size_t before = meshes.size();
    VekCreateDisplayMeshes(object, view, meshes);
    // Counts the object once however many meshes it yields, and not at all when it yields none.
    drawn += meshes.size() > before;
    int rgb[3];
    if (VekOzmDebug::GetColor(object, rgb[0], rgb[1], rgb[2]))
      for (size_t i = before; i < meshes.size(); ++i) std::copy_n(rgb, 3, meshes[i].rgb);
  }
  const std::string target = path.ConvertToChar();
  WriteModel(target, meshes);
  std::vector<VekOzmAnnotation> notes;
  // All annotations of the container are taken, also when a list limits the objects.
  if (table) {
    const std::lock_guard guard(table->mutex);
    for (const auto& [place, note] : table->annotations) notes.push_back(note);
  }
  WriteFile(target + ".svg", Picture(meshes, notes).Write());
  if (!notes.empty()) WriteFile(target + ".txt", WriteAnnotations(notes));
  return drawn;
}
