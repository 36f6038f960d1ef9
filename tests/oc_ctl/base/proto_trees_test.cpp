/*
 * Checks how units that arrive from several makers are merged into the groups of the Standard and
 * the Advanced tree. The fixture builds small trees of hash maps holding a name and a list of
 * children, hands them to main, and turns the resulting lists into one line of text for
 * comparison.
 */
#include "model/runtime/base/hash_map.h"
#include "support/editor_fixture.h"

using quarlo_base::ArrayList;
using quarlo_base::HashMap;

namespace {

class ProtoTrees : public EditorFixture {
 protected:
  ArrayList* list(std::initializer_list<HashMap*> nodes) {
    ArrayList* made = ArrayList::newArray(main->mm());
    for (HashMap* node : nodes) made->add(node);
    return made;
  }
  HashMap* node(const char* name, std::initializer_list<HashMap*> children = {}) {
    HashMap* made = HashMap::newHashMap(main->mm(), 4);
    made->put(quarlo_base::Integer::newInteger(main->mm(), proto_tree::Name),
              quarlo_base::String::newFromCString(main->mm(), name));
    made->put(quarlo_base::Integer::newInteger(main->mm(), proto_tree::Children), list(children));
    return made;
  }
  // Puts children in brackets behind their parent and a space between siblings, so Acme with Echo
  // and Hall reads "Acme(Echo Hall)". A missing list gives an empty text.
  static std::string outline(const ArrayList* nodes) {
    std::string text;
    for (size_t i = 0; nodes && i < nodes->size(); ++i) {
      const std::string below = outline(nodes->get<HashMap>(i)->get<ArrayList>(proto_tree::Children));
      text += (i ? " " : "") + textOf(nodes->get<HashMap>(i)->get(proto_tree::Name)) +
              (below.empty() ? "" : "(" + below + ")");
    }
    return text;
  }
};

TEST_F(ProtoTrees, UnitsJoinTheirMakersInBothTrees) {
  using namespace proto_tree;
  // The synth group stands in the advanced tree alone, so asking for it in the standard one must
  // yield no list.
  main->setTopLevelProtoTree(
      *list({node("Standard", {node(kEffectGroup)}), node("Advanced", {node(kSynthGroup), node(kEffectGroup)})}));
  main->addProtoTrees(*list({node("Acme", {node("Echo")})}), kEffectGroup);
  // Acme is there already: Hall must join Echo under it instead of opening a second Acme, while
  // Other is added behind.
  main->addProtoTreeChunk(*list({node("Acme", {node("Hall")}), node("Other", {node("Fuzz")})}), kEffectGroup);
  main->addProtoTreeChunk(*list({node("Acme", {node("Organ")})}), kSynthGroup);
  for (const size_t tree : {kStandard, kAdvanced})
    EXPECT_EQ(outline(main->getProtoTreeChildList(kEffectGroup, tree)), "Acme(Echo Hall) Other(Fuzz)");
  EXPECT_EQ(outline(main->getProtoTreeChildList(kSynthGroup)), "Acme(Organ)");
  EXPECT_FALSE(main->getProtoTreeChildList(kSynthGroup, kStandard));
}

}  // namespace
