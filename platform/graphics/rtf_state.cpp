#include "platform/graphics/rtf_state.h"

void TRtfState::SetLink(const std::string& address) {
  Group().Link = static_cast<int>(links_.size());
  links_.push_back(address);
}

TCharFormat TRtfState::Format() {
  const TRtfCharState& state = Character();
  const TRtfTables::TFontEntry& font = Font();
  TCharFormat format;
  format.Face = font.Face.empty() ? plain_.Face : font.Face;
  format.Charset = font.Charset, format.Pitch = font.Pitch;
  format.Size = state.FromRight && state.RightSize ? state.RightSize : state.Size;
  format.Attributes = state.FromRight ? state.Attributes + state.RightAttributes : state.Attributes;
  format.Color = Tables.Color(state.Color, clWindowText);
  format.BackColor = state.BackColor ? Tables.Color(state.BackColor, clNone) : clNone;
  // Each run has its own copy of the address: countless runs in a long one must not eat the memory.
  if (const int link = Group().Link; link >= 0 && links_[link].size() <= link_room_) {
    format.Attributes += {caLink};
    format.Link = links_[link];
    link_room_ -= format.Link.size();
  }
  return format;
}
