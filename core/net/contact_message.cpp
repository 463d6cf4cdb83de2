/*
 * Sends user feedback as an HTTP form post and turns the server's answer into success or an
 * exception. Notes and preset notes are both brought into one message type and go through
 * SubmitContactMessage, which signs the form, sends it and reads the reply. An empty reply with a
 * status of 200 to 299 is the only success.
 */
#include "core/net/contact_message.h"

#include "core/base/exception.h"
#include "core/io/hash_stream.h"
#include "core/io/hexa.h"
#include "core/io/memory_stream.h"
#include "core/net/http_stream.h"
#include "core/text/date_time.h"
#include "core/text/formatter.h"
#include "core/xml/xml_item.h"

// The hash tells the server that the form came from the plug-in. It keeps out stray robots, no one else.
static ZString Sign(const ZContactMessage& message, int32_t checkFactor) {
  const auto year = static_cast<uint32_t>(ZDateTime::GetSystemTime().year);
  // The product is taken unsigned, where overflow wraps instead of being undefined, and then read
  // as signed. A factor of 3000000 in 2024 gives 6072000000, which wraps to 1777032704.
  const ZString check = ZString::FromInteger(static_cast<int32_t>(year * static_cast<uint32_t>(checkFactor)));
  // Number, subject and address are joined in this order without separators; another order gives
  // another hash.
  const std::string signedText = (check + message.subject + message.email).ToNarrow();
  ZMD5Stream hash;
  hash.Write(signedText.data(), static_cast<int64_t>(signedText.size()));
  hash.Finish();
  return hash.GetDigestHex();
}

void SubmitContactMessage(const ZContactPage& page, const ZContactMessage& message) {
  ZHTTPStream::Fields form = {{"email", message.email},
                              {"text", message.text},
                              {"subject", message.subject},
                              {"hash", Sign(message, page.checkFactor)}};
  if (!message.attachmentName.IsEmpty()) {
    form.push_back({"attachementname", message.attachmentName});
    // The field's name tells the server how the attachment is encoded. The names are part of the
    // protocol, so their spelling must stay.
    form.push_back({message.isAttachmentHex ? "attachementhex" : "attachement", message.attachment});
  }

  ZHTTPStream request;
  request.OpenPost(SplitURL(page.address), form);
  const bool accepted = request.SendRequest();
  ZString refusal = request.ReadAllText();
  refusal.Trim();  // pages of scripts often end with an empty line
  // Text in the reply means refusal even with status 200, and it is tested before the status so
  // that the user sees the server's own words. An empty reply with status 404 gets the general
  // message below.
  if (!refusal.IsEmpty()) throw ZException(refusal);
  if (!accepted)
    throw ZException(
        Format(Translate("The server refused the note ({0} {1})."), request.GetStatus(), request.GetReason()),
        ZErrorCode::HTTP);
}

void RequireNote(const ZString& note) {
  if (note.IsEmpty()) throw ZException(Translate("You did not specify any note."));
}

void SubmitNote(const ZContactPage& page, const ZString& subject, const ZString& note, const ZString& email) {
  RequireNote(note);
  SubmitContactMessage(page, {email, note, subject});
}

void SubmitPresetNote(const ZContactPage& page, const ZString& subject, const ZPresetNote& note, const ZXMLItem& preset,
                      const ZString& attachmentName) {
  ZString text = "TESTING PRESET\n";
  const std::pair<const char*, const ZString&> lines[] = {
      {"Name: ", note.name}, {"E-mail: ", note.email}, {"WWW: ", note.website}, {"Notes: ", note.notes}};
  // Empty entries leave no line: with only the notes "Warm" filled in, the text is the heading and
  // "Notes: Warm".
  for (const auto& [label, value] : lines)
    if (!value.IsEmpty()) text += label + value + "\n";

  ZMemoryStream attachment;
  preset.Save(attachment);
  // The preset's bytes travel as hex digits, which the final `true` announces. With an empty
  // attachment name the preset is not sent at all.
  SubmitContactMessage(page,
                       {note.email, text, subject, attachmentName, EncodeHex(attachment.GetBytes(), false), true});
}
