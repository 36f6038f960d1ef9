/*
 * Draws two sheets: one of labels, fonts, boxes, icons and colours, the other of the borders and
 * pictures that views are dressed with. Fonts and colours are looked up by name, and the name is
 * also the caption, so a picture can be traced to its key. Small views defined here show what is
 * not a widget itself: a colour, a picture or a border. They draw nothing useful until the
 * callback of Sheet::add has set them up.
 */
#include "gallery/sheet.h"
#include "views/kv_box.h"
#include "views/kv_label.h"
#include "views/kv_view_manager.h"

namespace {

// Reads the background colour without a test, so one must be set before it is drawn; textSheet()
// does so in the callback.
struct Swatch : KVView {
  using KVView::KVView;
  void drawRect(ui::Canvas& canvas, ui::Rect) override { canvas.fill(bounds(), *_bgColor); }
};

}  // namespace

Sheet textSheet() {
  Sheet sheet("texts");
  sheet.row("Label");
  // `prepare` runs after the common style and text, so a case can replace either of them.
  const auto label = [&](const char* caption, const std::function<void(KVLabel&)>& prepare) {
    sheet.add<KVLabel>({80, 15}, caption, [&](KVLabel& label) {
      label.setViewStyle(KVView::Flat);
      label.setLabel("Frequency");
      prepare(label);
    });
  };
  label("right", [](KVLabel&) {});
  label("left", [](KVLabel& label) { label.setJustification(KVLabel::Left); });
  label("centred", [](KVLabel& label) { label.setJustification(KVLabel::Centred); });
  label("selected", [](KVLabel& label) { label.setSelected(true); });
  label("shadow", [](KVLabel& label) { label.setDrawShadow(true); });
  label("border", [](KVLabel& label) { label.setBorderStyle(style::LineBorder); });
  label("background", [](KVLabel& label) {
    label.setDrawBackground(true);
    label.setBackgroundColor(paletteColor("k4NavBg"));
  });
  label("icon", [](KVLabel& label) { label.setIconType(Icon::Gear); });

  sheet.row("Fonts");
  for (const char* key : {"KStandardFont",
                          "KVMedFont",
                          "KStandardWhiteFont",
                          "KGroupTitleFont",
                          "KTransportFont",
                          "KGroupWhiteTitleFont",
                          "KHud1Font",
                          "KSmallLabelFont",
                          "KTinyLabelFont",
                          "KTinyWhiteLabelFont",
                          "KSmallWhiteLabelFont",
                          "KSliderRowTitleFont",
                          "KSliderRowValueFont",
                          "KSliderRowSmallFont",
                          "KVDragRectSmallFont",
                          "SuperExt",
                          "SuperExt2",
                          "NarrowFont1",
                          "SuperWhite",
                          "SuperGray8",
                          "GroupName",
                          "Placeholder",
                          "CopperLabel",
                          "ChordName",
                          "DisabledMenuItem"}) {
    const ui::FontAttrs& font = namedFont(key);
    // The label is 6 higher than the size of its font, so each font gets a height that suits it.
    sheet.add<KVLabel>({150, font.size + 6}, key, [&](KVLabel& label) {
      label.setViewStyle(KVView::Flat);
      label.setFontAttrs(font);
      label.setJustification(KVLabel::Left);
      // The same text in each font, with capitals, small letters, digits and signs, makes the
      // fonts comparable.
      label.setLabel("Gate 1/16 Eb3 -12.5");
    });
  }

  sheet.row("Box");
  for (const int bevel : {0, 1, 2})
    sheet.add<KVBox>({100, 40}, "bevel " + std::to_string(bevel), [&](KVBox& box) {
      box.setBackgroundColor(paletteColor("k3StackMod"));
      box.setBoxBorderBevel(bevel);
    });

  sheet.row("Icons");
  // The icons are made from their numbers, and the caption gives the number to look up in Icon. An
  // icon added after 24 needs a higher limit here.
  for (int type = 2; type <= 24; ++type)
    sheet.add<KVLabel>({24, 16}, std::to_string(type), [&](KVLabel& label) {
      label.setIconType(Icon(type));
      label.setDetail1Color(paletteColor("Gray9Clr"));
    });

  sheet.row("Colours");
  for (const char* key : {"k3ModStdBg", "k3ModStdHeader", "k3StackMod",    "k3StackBg",  "k4NavBg",     "k4NavBg2",
                          "k4NavBg3",   "k3MnBg1",        "k3MnBg2",       "k3MainSel",  "SelClr",      "PlayClr",
                          "PlayEnClr",  "PauseClr",       "RewClr",        "SeqBlueClr", "SeqGreenClr", "SeqTanClr",
                          "SeqCyanClr", "SeqMauveClr",    "k3HighBgColor", "k3LibBg1",   "k3PresetBg",  "k3PresetFg"})
    sheet.add<Swatch>({60, 20}, key, [&](Swatch& swatch) { swatch.setBackgroundColor(paletteColor(key)); });
  return sheet;
}

namespace {

// Uses the tag of the view as the number of a picture, and looks the picture up each time it
// draws. A number without a picture draws nothing.
struct Picture : KVView {
  Picture(ui::Rect frame) : KVView(frame) {}
  void drawRect(ui::Canvas& canvas, ui::Rect) override {
    if (const auto image = KVViewManager::instance().getImage(_tag)) canvas.image(*image, ui::Point{0, 0});
  }
};

// Draws one of the borders of KVView, chosen by a pointer to a member function. The pointer starts
// as null and must be set before the view is drawn; skinSheet() does so in the callback.
struct Face : KVView {
  using KVView::KVView;
  void (KVView::*draw)(ui::Canvas&, ui::Rect) = nullptr;
  // Passes the whole bounds and not the part to be redrawn, since a border has to follow the edges
  // of the view.
  void drawRect(ui::Canvas& canvas, ui::Rect) override { (this->*draw)(canvas, bounds()); }
  // The functions are inherited, so &Face::drawEmbossBorder is a pointer to a member of KVView, as
  // the list requires. A function declared in Face itself would not convert to that type.
  static auto all() {
    return std::vector<std::pair<const char*, void (KVView::*)(ui::Canvas&, ui::Rect)>>{
        {"emboss", &Face::drawEmbossBorder},
        {"inset field", &Face::drawInsetFieldBorder},
        {"inset field lit", &Face::drawInsetFieldBorderLit},
        {"emboss vert", &Face::drawEmbossVertBorder},
        {"inset block", &Face::drawInsetBlockBorder},
        {"inset edge", &Face::drawInsetEdgeBorder},
        {"pillow", &Face::drawPillowEmboss10Border},
        {"vert barrel", &Face::drawVertBarrelBorder},
        {"horiz barrel", &Face::drawHorizBarrelBorder},
        {"tight stripe", &Face::drawTightStripe17Background}};
  }
};

}  // namespace

Sheet skinSheet() {
  Sheet sheet("skin");
  sheet.row("Faces");
  // `how` is a copy of the pointer from the list, which face.draw then keeps; nothing refers to
  // the list after the loop.
  for (const auto& [name, draw] : Face::all())
    sheet.add<Face>({100, 18}, name, [&, how = draw](Face& face) { face.draw = how; });
  // The same faces at a height of 50 instead of 18 show what stretches with the view and what
  // keeps its size.
  sheet.row("Faces, large");
  for (const auto& [name, draw] : Face::all())
    sheet.add<Face>({100, 50}, name, [&, how = draw](Face& face) { face.draw = how; });
  sheet.row("Pictures");
  for (int index = 0; index < kNumViewImages; ++index) {
    // Numbers without a picture are left out, so the captions may skip some. The view takes the
    // size of its picture, which is then drawn from the corner without scaling.
    const auto image = KVViewManager::instance().getImage(index);
    // The tag must be set here, as Picture::drawRect() finds its picture by it.
    if (image) sheet.add<Picture>(image->size(), std::to_string(index), [&](Picture& view) { view.setTag(index); });
  }
  return sheet;
}
