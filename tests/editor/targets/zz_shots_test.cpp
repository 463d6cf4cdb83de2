/*
 * Opens a target window, registers three parameters and saves pictures of the modulator editor,
 * the multi-parameter editor and a learn menu in several states, printing the name and size of
 * each. One routine does the work, and four tests call it with another tag, editor mode or scale.
 * Nothing is compared, so the pictures have to be looked at.
 */
#include "editor/adapter/target_windows.h"
#include "gui/lists/list_box.h"
#include "tests/support/editor/editor_test.h"
struct Shots : EditorTest {
  void Run(std::string tag, int mode) {
    Editor().GetConfiguration().SetEditorMode(ZEditorMode(mode));
    CloseEditor();
    OpenEditor();
    auto& w = Editor().AddPart<ZTargetWindows>(Editor());
    w.AutoGainBanks = [](ZControl&, int) {};
    w.AttachController = [](int) {};
    auto save = [&](ZControl& c, std::string n) {
      SavePng(c, "/tmp/modshots/" + tag + "-" + n + ".png");
      printf("%s %s %dx%d\n", tag.c_str(), n.c_str(), c.Size.x, c.Size.y);
    };
    for (int id : {10, 11, 12}) {
      plugin.Modulators[0].AddParameter(0, id);
      plugin.MultiParameters[0].AddParameter(0, id);
    }
    w.ShowLFOEditor(0);
    Settle();
    ZControl& m = *FindWindow("ModulatorEditor1");
    for (int i = 0; i < 5; i++) {
      // The mode is written straight into the plugin, so the open editor is refreshed by hand
      // before its picture is taken.
      plugin.Modulators[0].Mode = ZLFOMode(i);
      m.Actualise();
      Tick();
      save(m, "m" + std::to_string(i));
    }
    InModal([&](ZControl& s) {
      save(s, "sel");
      Key(ZKeyCode::Escape);
    });
    Click(Find(m, "add"));
    w.OpenMultiParameterEditor(0);
    Settle();
    ZControl& p = *FindWindow("MultiParameterEditor1");
    save(p, "p0");
    plugin.MultiParameters[0].Mode = ZMultiParameterMode::Banks;
    p.Actualise();
    Tick();
    save(p, "p1");
    plugin.MultiParameters[0].BankCount = 32;
    for (int id = 20; id < 30; id++) plugin.MultiParameters[0].AddParameter(0, id);
    p.Actualise();
    Tick();
    save(p, "p2");
    w.ShowMultiParameterSmartLearnMenu(1, Editor());
    Settle();
    save(*GetActiveWindow(), "menu");
    if (tag == "a")
      for (int i = 0; i < plugin.GetParameterCount(); i++)
        if (i < 30 || i % 25 == 0) printf("%d %s\n", i, plugin.GetParameterID(i).ToUTF8().c_str());
  }
};
TEST_F(Shots, A) {
  Run("a", 0);
}
TEST_F(Shots, K) {
  Run("k", 1);
}
TEST_F(Shots, B) {
  Run("b", 2);
}
TEST_F(Shots, Z) {
  // The scale comes first, because Run opens the editor anew.
  SetScale(2);
  Run("z", 0);
}
