/*
 * Builds a window of value controls, buttons and two pictures around a shared generator. The
 * controls and the position line edit the mirror's copies, and Regenerate commits these, has the
 * generator analyse, updates the display and notifies the owner. The seed and a loaded file are
 * written to the generator directly and then take the same path. A watch shows changes made
 * elsewhere and has a sample read when the generator knows only its path.
 */
#include "editor/shapes/harmonics_window.h"

#include "core/base/exception.h"
#include "core/base/random.h"
#include "editor/shapes/generator_values.h"
#include "editor/shapes/sample_file.h"
#include "gui/dialogs/button_rows.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/panel.h"
#include "plugin/automation/model_editors.h"

/// A percentage from `minimum` to 1.
struct ZSignalGeneratorEditorHarmonicsGenerator::Setting {
  const char* name;
  const char* caption;
  // Refers to the generator's own field. AddValue hands it to the mirror, and the control edits
  // the mirror's copy, not this field.
  double& field;
  // The default is what the control resets to. Building the control does not write it to the
  // field.
  double minimum, defaultValue;
  const char* help;
};

namespace {

ZPanel& Describe(ZPanel& panel, const char* caption, const char* help) {
  panel.SetCaption(Translate(caption));
  panel.SetHelp(Translate(help));
  return panel;
}

// Gives the button a layout of its own and returns it, so that the caller can attach the click
// handler in the same expression.
ZButton& AddButtonRow(ZControl& panel, const char* name, const char* text, const char* help) {
  auto& button = panel.AddLayout<ZLayoutTop>().Add<ZButton>(name, Translate(text));
  button.SetHelp(Translate(help));
  return button;
}

}  // namespace

ZSignalGeneratorEditorHarmonicsGenerator::ZSignalGeneratorEditorHarmonicsGenerator(ZControl* owner,
                                                                                   SharedGenerator shared,
                                                                                   ZSignalEditorSlot& editor,
                                                                                   ZValueControlKind kind)
    : ZWindow("ZSignalGeneratorHarmonicsGenerator"),
      generator(std::move(shared)),
      editor(editor),
      kind(kind),
      mirror(generator) {
  TopLevel.InitializeWindow(owner, Translate("Harmonics generator"));
  SetHelp(
      Translate("<name>Harmonics generator</name> is a powerful tool, that can generate various harmonics-based "
                "timbres and even analyze a sample file and extract harmonics from it."));
  // The values shown here belong to the generator and come through the mirror, so the window's
  // saved state must not be a second source for them.
  SaveSubControlState = false;
  CreateCloseButton(*this);

  auto& scroller = Add<ZFittingScroller>("body", ZFittingScroller::FrameCaptionAndButton);
  SetClientControl(&scroller);
  auto& top = scroller.Container.AddLayout<ZLayoutTop>();
  BuildGeneratorPanel(top);
  BuildPostProcessorPanel(top);
  BuildSamplePanel(scroller.Container);
  // Has to follow BuildSamplePanel, which creates the log that Actualise reads and writes.
  Actualise();

  // Actualise goes first because it updates `sample`, by which RequestMissingSample decides
  // whether there is anything to read.
  watch.Add([this] {
    Actualise();
    RequestMissingSample();
  });
}

void ZSignalGeneratorEditorHarmonicsGenerator::BuildGeneratorPanel(ZLayout& layout) {
  auto& panel = Describe(layout.Add<ZPanel>("Generator"), "Generator",
                         "<name>Generator panel</name> contains parameters of the harmonics generator. By touching any "
                         "of the parameters, the harmonics are changed, however only <reference>Random "
                         "seed</reference> button changes the structure completely. Other parameters can be used to "
                         "tweak the results.");
  auto& harmonics = generator->Harmonics;
  // The array may end with this function: the mirror is given the generator's fields, and the
  // strings are literals. Harmonicity and Slope reach down to -1, which is -100%, while the other
  // two start at 0.
  const Setting settings[] = {
      {"Harmonicity", "Harmonicity", harmonics.Harmonicity, -1, 0.5,
       "<name>Harmonicity</name> controls the ratio between natural harmonics and those, which sound disharmonically "
       "(despite the title \"harmonics\"). Assuming 1st harmonic is the fundamental, 2nd harmonic is 1 octave above, "
       "4th is 2 octaves above, both can be considered very natural. 3rd harmonic is a 1 octave and 5th above the "
       "fundamental, and is still pretty harmonic, but less than octaves. 5th harmonic is 2 octaves and major 3rd "
       "above the fundamental. Such a tone may sound very disharmonic in minor scales for example. Higher harmonics "
       "are often very disharmonic and create typical ringing timbres. <p>When harmonicity parameter is set to 100%, "
       "only octaves are allowed. By lowering the value more and more disharmonic harmonics are created and with 0% "
       "all frequencies are allowed. For values below 0% disharmonics are preferred, hence you can expect more ringing "
       "timbres."},
      {"Slope", "Slope", harmonics.Slope, -1, -0.5,
       "<name>Slope</name> defines the amount of higher harmonics compared to lower ones. When 0%, the higher "
       "harmonics have the same levels as lower ones. Typically you use values below 0%, which attenuates the higher "
       "harmonics making the resulting sound darker. Similarly values above 0% make the sound brighter."},
      {"Fullness", "Fullness", harmonics.Fullness, 0, 0.5,
       "<name>Fullness</name> controls the number of generated harmonics. With values around 0% the resulting timbres "
       "will contain only a few harmonics making the sound clear. Higher values increase number of harmonics making "
       "the timbre rich."},
      {"FundamentalMinimum", "Fundamental minimum", harmonics.FundamentalMinimum, 0, 0.75,
       "<name>Fundamental minimum</name> controls the minimum level of the fundamental (1st harmonic). Most sounds "
       "have the fundamental very strong as it carries the pitch."}};
  for (const Setting& setting : settings) AddValue(panel, setting);
  AddButtonRow(panel, "NewSeed", "Random seed",
               "<name>Random seed button</name> generates a new series of harmonics. Pressing this button will create "
               "a whole new timbre.")
      .OnClicked.AddHandler(this, [this](auto&) { RegenerateWithNewSeed(); });
}

void ZSignalGeneratorEditorHarmonicsGenerator::BuildPostProcessorPanel(ZLayout& layout) {
  auto& panel = Describe(layout.Add<ZPanel>("PostProcessor"), "Post-processor",
                         "<name>Post-processor panel</name> contains parameters of the harmonics post-processor. The "
                         "generator and sample analyzer first create a series of harmonics, the timbre. These "
                         "harmonics are mixed depending on the <reference>Sample ratio</reference> parameter. After "
                         "that the post-processor is engaged, which can further transform the harmonics in several "
                         "ways.");
  auto& post = generator->Harmonics.PostProcess;
  // Sharpen alone has a negative side. The default of all five is 0, so resetting each control
  // takes its value back to zero.
  const Setting settings[] = {
      {"Sharpen", "Sharpen", post.Sharpen, -1, 0,
       "<name>Sharpen</name> is a sort of soft compression/expanding unit. Values below 0% increase the level of "
       "silent harmonics, while values above 0% lower their level."},
      {"Noise", "Noise", post.Noise, 0, 0,
       "<name>Noise</name> defines amount of noise added to the timbre. Noise can make the results dirty providing "
       "much richer timbres."},
      {"Clean", "Clean", post.Clean, 0, 0,
       "<name>Clean</name> controls the threshold of a gate. It basically attenuates or removes harmonics below this "
       "level making the output cleaner."},
      {"Compress", "Compress", post.Compress, 0, 0,
       "<name>Compress</name> reduces the dynamic range of the harmonics by increasing levels of the silent ones, but "
       "keeping levels of the loud ones."},
      {"Harmonize", "Harmonize", post.Harmonize, 0, 0,
       "<name>Harmonize</name> creates additional higher harmonics from existing ones. This is especially useful to "
       "transform rich dirty disharmonic timbres into similarly rich but more harmonic timbres."}};
  for (const Setting& setting : settings) AddValue(panel, setting);
}

void ZSignalGeneratorEditorHarmonicsGenerator::BuildSamplePanel(ZControl& body) {
  auto& panel =
      Describe(body.Add<ZPanel>("SampleAnalyzer"), "Sample analyzer",
               "<name>Sample analyzer panel</name> contains parameters of the sample analyzer. If there is no sample "
               "loaded, the sample analyzer is turned off. Note that the samples are not stored with the plugin "
               "settings, only path to the target sample file is stored, so it can be used only on the same computer. "
               "However generated harmonics are not destroyed until you modify the settings somehow.");
  // The analyzer panel becomes the client control of the body, below the two panels that were
  // stacked in the top layout.
  body.SetClientControl(&panel);
  // The default of 1 means that a reset gives the sample analyzer the full share, and the
  // harmonics generator none.
  AddValue(panel, {"SampleRatio", "Sample ratio", generator->Harmonics.SampleRatio, 0, 1,
                   "<name>Sample ratio</name> controls the ratio between the harmonics generator and the sample "
                   "analyzer. When this is 0% the sample analyzer is disabled. When this is 100% the harmonics "
                   "generator is disabled."});
  AddButtonRow(panel, "File", "Load file", "<name>Load file button</name> lets you select a sample file to analyze.")
      .OnClicked.AddHandler(this, [this](auto&) { OnLoadFile(); });

  // Both pictures point to this one renderer, which is why it is a member and not a local of this
  // function.
  levelAxis.BuildLabels(-100, 100, 50);
  // The line works on the mirror's copy of the position, so a drag reaches the generator only
  // through the Commit in Regenerate. Actualise repaints the line when the mirror brings in
  // another position.
  positionLine.Value = mirror.Add(generator->Harmonics.SamplePosition);
  positionLine.ColorIndex = ZStdColor::Red;
  positionLine.Wide = true;
  positionLine.OnChange.AddHandler(this, [this](auto&) { Regenerate(); });

  auto& pictures = panel.AddLayout<ZLayoutHorizontal>();
  auto& sampleEditor = AddPicture(pictures, "Sample", "Sample",
                                  "<name>Sample graph</name> shows the analyzed sample and contains a position mark "
                                  "which shows the position in the sample which is analyzed and the harmonics are "
                                  "extracted from. You can drag this vertical line to specify this position.");
  sampleEditor.AddGraph(positionLine, false);
  sampleEditor.AddGraph(samplePicture, false);
  AddPicture(pictures, "SamplePeriod", "Period",
             "<name>Period graph</name> shows the image of one period of the analyzed signal.")
      .AddGraph(periodPicture, false);

  log = &panel.AddLayout<ZLayoutBottom>().Add<ZMultiLineEdit>("Log", "", false);
  log->SetReadOnly(true);
  log->SetControlType(ZControlType::Panel);
  log->LayoutRatio.y = 0;
  log->ContentLines = 2;
  // The log's layout was added last, behind that of the pictures. Moving it one place forward
  // swaps the two: with four layouts it goes from index 3 to index 2, and the pictures come last.
  // A layout added to this panel after the log would make this line move the wrong one.
  panel.MoveLastLayoutTo(static_cast<int>(panel.Layouts.size()) - 2);  // the pictures take the rest
}

// Creates a control of the window's kind, bound to the mirror's copy of the field and ranging from
// the setting's minimum to 1. The caption is translated, whereas the name is passed as it stands.
void ZSignalGeneratorEditorHarmonicsGenerator::AddValue(ZControl& panel, const Setting& setting) {
  ZControlValue& control =
      *CreateValueControl(panel, kind, Translate(setting.caption), setting.name,
                          MakeBoundValue(mirror.Add(setting.field), setting.defaultValue, setting.minimum, 1));
  control.SetHelp(Translate(setting.help));
  // Regenerate commits first, so whoever handles Randomized finds the new value in the generator.
  control.OnNotify.AddHandler(this, [this](auto&) {
    Regenerate();
    editor.Randomized.Fire(this);
  });
  // Actualise repaints the controls in this list after a refresh. A control left out would go on
  // showing its old value when the generator is changed elsewhere.
  valueControls.push_back(&control);
}

ZGraphEditor& ZSignalGeneratorEditorHarmonicsGenerator::AddPicture(ZLayout& layout, const char* name,
                                                                   const char* caption, const char* help) {
  auto& picture = layout.Add<ZGraphEditor>(name);
  picture.SetCaption(Translate(caption), ZCaptionType::Small);
  picture.SetHelp(Translate(help));
  picture.MinClientSize = {250, 150};
  // Audio samples swing around zero, so the extent has to take in the negative half, to match the
  // axis labels from -100 to 100.
  picture.Extent.MinY = -1;
  picture.AxisY.Renderer = &levelAxis;
  picture.AxisX.ShowTexts = false;
  return picture;
}

void ZSignalGeneratorEditorHarmonicsGenerator::Actualise() {
  // Only the controls and the position line depend on the mirror. The message, the sample and the
  // period are fetched from the generator and compared one by one below, so they are updated even
  // when the mirror reports no change.
  if (mirror.Refresh()) {
    InvalidateControls(valueControls);
    positionLine.Invalidate();
  }
  // The watch calls this again and again, so the text is set only when it differs.
  if (const ZString message = generator->GetMessage(); message != log->GetText()) log->SetText(message);

  using Channels = std::vector<std::span<const float>>;
  // The sound is compared by pointer, so another object counts as a change even with equal
  // samples. The picture gets a span, which owns nothing: the member keeps the shown samples
  // alive, and `before` holds the old ones until SetAudio has replaced them. Without a sample the
  // picture gets an empty list. The period below is handled in the same way.
  if (const auto before = std::exchange(sample, generator.Read(generator->Harmonics.Sample)); before != sample)
    samplePicture.SetAudio(sample ? Channels{sample->samples} : Channels());
  if (const auto before = std::exchange(period, generator->GetSamplePeriod()); before != period)
    periodPicture.SetAudio(period ? Channels{*period} : Channels());
}

void ZSignalGeneratorEditorHarmonicsGenerator::RequestMissingSample() {
  const ZString path = generator.Read(generator->Harmonics.SampleFilePath);
  // Nothing is requested while a sample is present, no path is stored, this path was already
  // tried, or a dialog is open. In the last case `requestedPath` is left alone, so a later call of
  // the watch tries again.
  if (sample || path.IsEmpty() || path == requestedPath || !TopLevel.HasNoShownDialog()) return;
  // Noted before posting, so that further calls of the watch do not post the same path a second
  // time. After a failure it stays, and the file is not tried again until the stored path differs.
  requestedPath = path;
  // Posted so that the progress window opens outside of the watch's callback. The path is captured
  // by value, as the local is gone by the time the job runs.
  GlobalEventProcessor.Post(*this, [this, path] { LoadMissingSample(path); });
}

void ZSignalGeneratorEditorHarmonicsGenerator::LoadMissingSample(const ZString& path) {
  try {
    const auto file = LoadSampleFile(*this, path);
    // No result can mean that the window was closed during the reading, so no member may be
    // touched from here on.
    if (!file) return;
    // Cleared after success, so that the same path can be requested again if the generator loses
    // its sample later.
    requestedPath = ZString();
    // The stored path may have changed while the file was being read. The sound is then dropped,
    // and since `requestedPath` is empty, the watch can request the new path. Neither Regenerate
    // nor a notification follows, as this only restores the sample and is not an edit.
    if (generator.Read(generator->Harmonics.SampleFilePath) == path)
      generator.Write(generator->Harmonics.Sample, file->sound);
    Actualise();
  } catch (const ZException&) {
    // The log tells of the missing sample after the next edit.
  }
}

// The order matters: Commit hands over the edited values, the analysis works with them, Actualise
// fetches the resulting message and period, and the notification comes last, when the generator is
// ready for the owner to render.
void ZSignalGeneratorEditorHarmonicsGenerator::Regenerate() {
  mirror.Commit();
  generator->AnalyzeSamplePitch();
  Actualise();
  PostNotify();
}

// No control shows the seed, so it is written directly instead of going through the mirror. The
// settings keep their values.
void ZSignalGeneratorEditorHarmonicsGenerator::RegenerateWithNewSeed() {
  generator.Write(generator->Harmonics.Seed, NextSeed());
  Regenerate();
}

void ZSignalGeneratorEditorHarmonicsGenerator::OnLoadFile() {
  // Runs only after a file was read successfully, so an error or Cancel leaves the former sample
  // and path in place.
  ChooseSampleFile(*this, Translate("Analyse audio file"), [this](const SampleFile& file) {
    generator.Write(generator->Harmonics.Sample, file.sound);
    // The path is written along with the sound because stored settings keep only the path, from
    // which RequestMissingSample finds the file again. Both have to be in place before Regenerate
    // analyses.
    generator.Write(generator->Harmonics.SampleFilePath, file.path);
    Regenerate();
  });
}
