#pragma once
#include "engine/ui/Label.h"
#include "engine/ui/controls/Button.h"

namespace Drovix::Engine {

struct DropdownSettings {
    std::vector<std::string> Options;
    int32_t Value = 0;
    PartName Caption = "Caption";  ///< the label of the chosen option
    PartName List = "List";        ///< inactive; while the dropdown is open, a copy hangs below or above it
    PartName Option = "Option";    ///< in the list: a toggle with a label below it, copied for each option
    float MaxHeight = 320;
};
FIELDS(DropdownSettings, Options, Value, Caption, List, Option, MaxHeight)

/// A click outside of the open list closes the list.
class Dropdown final : public Authored<DropdownSettings, Button> {
public:
    JAction<int32_t> OnValueChanged;

    int32_t Value() const;
    void SetValue(int32_t p_value);
    void SetValueWithoutNotify(int32_t p_value) { Put(&DropdownSettings::Value, p_value); }
    void SetOptions(const std::vector<std::string>& p_options) { Put(&DropdownSettings::Options, p_options); }
    bool IsOpen() const { return static_cast<bool>(m_popup); }
    void Close();

private:
    void OnAwake() override { OnSet(); }
    void OnSet() override;
    void OnDisable() override { Close(); }
    void Click() override;
    void Fill(Object& p_list);

    OptionalPart<Label> m_caption{*this, &Settings::Caption};
    Part<Object> m_list{*this, &Settings::List};
    Ref<Object> m_popup;
};

}
