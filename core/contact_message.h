#pragma once

#include "core/string.h"

class ZXMLItem;

// Notes of users to the makers. Each call waits for the server's answer, at most as long as ZSocketStream does.
// `page` is the address of the contact page; without a host it throws at once. A refusal throws with the server's text.

struct ZContactMessage {
  ZString email;  // may be empty
  ZString text;
  ZString subject;
  ZString attachmentName;  // empty: none
  ZString attachment;
  bool isAttachmentHex = false;
};

void SubmitContactMessage(const ZString& page, const ZContactMessage& message);

/// Throws "You did not specify any note." when there is none.
void SubmitNote(const ZString& page, const ZString& subject, const ZString& note, const ZString& email);

/// What a user says about a preset.
struct ZPresetNote {
  ZString name;
  ZString email;
  ZString website;
  ZString notes;
};

void SubmitPresetNote(const ZString& page, const ZString& subject, const ZPresetNote& note, const ZXMLItem& preset,
                      const ZString& attachmentName);

/// The text that requests are signed with. It changes with the year (UTC).
ZString ContactCheckText();
