/*
 * Writes the documentation of a control as an HTML page. WriteDocumentation puts the exported help
 * between installed texts and fragments in a fixed order, and Page converts the texts to ASCII on
 * their way into the file. The page goes into a replacement file that is committed as the last
 * step, so an exception on the way skips the commit. GenerateDocumentation runs all this guarded
 * and returns whether the page may be opened.
 */
#include "gui/help/documentation.h"

#include "core/base/exception.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/module/module.h"
#include "core/text/code_points.h"
#include "gui/base/control.h"
#include "gui/base/windows.h"
#include "gui/help/help_html.h"
#include "gui/help/picture_folder.h"
#include "gui/styledtext/document.h"

namespace {

constexpr char ControlSpecificationIntro[] =
    "<p>Here we will discuss the general properties of all application controls. As a most important rule you should "
    "note, that you can always use any question mark button or F1 key with mouse cursor at a specified control to get "
    "detailed information about what it does and how to use it. If the F1 key does not work, it is possible that some "
    "other application is using it, so please try holding Ctrl, Alt, Shift or any combination.</p>";

/// Writes ASCII only, which is right in whatever encoding a browser assumes.
class Page {
 public:
  // Keeps references only, so stream and module have to outlive the page.
  Page(ZStream& stream, const ZModule& module) : stream(stream), module(module) {}

  void Write(const ZString& text) {
    std::string ascii;
    for (int i = 0; i < text.Length(); ++i) {
      const char32_t code = GetCodePointAt(text, i);
      if (code > 0xFFFF) ++i;  // two units
      // A code of 128 or more becomes a numeric reference: U+00E9 turns into &#233; and U+1F600,
      // which takes two units, into the single &#128512;. Characters such as < pass unchanged, so
      // plain text has to be escaped before it gets here, as WriteHead does with the title.
      ascii += code < 128 ? std::string(1, static_cast<char>(code)) : "&#" + std::to_string(code) + ";";
    }
    stream.Write(ascii.data(), std::ssize(ascii));
  }
  void WriteLine(const ZString& text) { Write(text + "\n"); }
  /// An installed text, or an empty line.
  void WriteInstalledText(const char* key) { WriteLine(module.LoadDocumentation(key)); }

  /// Copies an installed piece of HTML byte for byte, if there is one.
  void AppendFragment(const ZString& name) {
    const ZString path = module.GetDocumentationPath("GENDOC_" + name + ".txt");
    // Bypasses Write, so bytes above 127 in a fragment reach the page unconverted. A missing file
    // adds nothing and is no error.
    if (!path.IsEmpty() && ZFile::PathExists(path)) ZStdFileStream(path, ZStdFileStream::Mode::Read).CopyTo(stream);
  }

  void WriteHead() {
    WriteLine(R"(<!DOCTYPE HTML PUBLIC "-//W3C//DTD HTML 4.01 Transitional//EN">)");
    WriteLine(R"(<?xml version="1.0" encoding="iso-8859-1"?><html xmlns="http://www.w3.org/1999/xhtml">)");
    WriteLine("<head>");
    WriteLine("<title>" + EscapeMarkup(module.GetDisplayName()) + "</title>");
    WriteInstalledText("DTAGS");
    WriteLine(R"(<link rel="stylesheet" href="styles.css" type="text/css" />)");
    WriteLine("</head>");
  }

 private:
  ZStream& stream;
  const ZModule& module;
};

}  // namespace

void WriteDocumentation(ZControl& control, const ZString& path) {
  const ZModuleUser module;
  // Has to be declared before the page, which writes into its stream.
  ZFileReplacement file(path);
  ZPictureFolder pictures(path);
  ZHelpExport help(*control.Window, pictures, module->GetDisplayName());

  Page page(file.Stream(), *module);
  page.WriteHead();
  page.WriteLine("<body>");
  page.AppendFragment("INTRO");
  page.WriteInstalledText("DBEGIN");
  // Only the main window of a plug-in editor gets this second opening text; a single control or
  // another window goes without.
  if (control.IsWindow() && control.TopLevel.PluginEditor) page.WriteInstalledText("DBEGINMAIN");
  page.Write(help.ExportHelpToHTML(control));
  for (const char* name : {"DYNAMICEQ", "LFO", "MULTIPARAM", "MIDI"}) page.AppendFragment(name);
  // Looks for GENDOC_1.txt to GENDOC_9.txt; gaps in the numbering do no harm, since each file is
  // optional.
  for (int number = 1; number <= 9; ++number) page.AppendFragment(ZString::FromInteger(number));
  // The general chapter on control types is added only if the top-level window has no owner, so
  // the page for an owned dialog stays short.
  if (!control.TopLevel.GetOwner()) {
    page.WriteLine("\n\n\n\n<br /><h1>Control specification</h1><br />\n");
    page.WriteLine(Translate(ControlSpecificationIntro));
    for (const ZString& type : help.GetControlTypes()) page.WriteLine(type + "\n\n");
  }
  page.WriteInstalledText("DEND");
  page.AppendFragment("OUTRO");
  page.WriteLine("</body>");
  // Has to come after the last write, as anything later would not be part of the finished page.
  file.Commit();
}

bool GenerateDocumentation(ZControl& control, const ZString& path) {
  // The lambda may capture by reference because it runs before this call returns. The control is
  // passed along as the one the guarded work belongs to.
  return ZWindows::RunGuarded([&] { WriteDocumentation(control, path); }, &control);
}
