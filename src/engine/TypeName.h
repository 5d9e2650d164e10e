#pragma once
#include <string_view>

namespace Drovix {

/// "Drovix::Times::TickUpdater": the name of a type as the compiler writes it.
template <class T>
constexpr std::string_view TypeName() {
    std::string_view text = __PRETTY_FUNCTION__;
    text.remove_prefix(text.find("T = ") + 4);
    return text.substr(0, text.find_first_of(";]"));
}

/// "TickUpdater": without namespaces, and without the arguments of a template.
template <class T>
constexpr std::string_view SimpleTypeName() {
    std::string_view text = TypeName<T>();
    text = text.substr(0, text.find('<'));
    const size_t colon = text.rfind(':');
    return colon == std::string_view::npos ? text : text.substr(colon + 1);
}

}
