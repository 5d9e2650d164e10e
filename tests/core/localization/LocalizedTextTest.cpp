#include "core/localization/LocalizedLabel.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "core/localization/NumberText.h"
#include "core/localization/TermTable.h"
#include "engine/Loop.h"
#include "engine/Provided.h"
#include "engine/ui/Label.h"
#include "tests/support/TestFolder.h"

namespace Drovix::Localization {
namespace {

std::shared_ptr<LocalizationVariable> Variable(std::string p_key, std::string p_value) {
    return std::make_shared<LocalizationVariable>(std::move(p_key), std::move(p_value));
}

LocalizedString Term(const char* p_term) { return {.Term = p_term}; }

class LocalizedTextTest : public testing::Test {
protected:
    LocalizedTextTest() {
        Write("terms.csv",
              "Term,English,French\n"
              "Hello,Hello {[NAME]},Salut {[NAME]} ({[MONEY]})\n"
              "Count,{[COUNT]},\n"
              ",,\n\n"
              "Digit,{[A1]} {[NOBODY]} {[},\n");
        m_terms.emplace(TermTable::Load, std::filesystem::path("content/texts"), m_folder);
        m_language.emplace(TermTable::SetCurrentLanguage, TermTable::CurrentLanguage(), "English");
    }
    ~LocalizedTextTest() override { Engine::ClearScenes(); }

    void Write(const char* p_name, const std::string& p_text) const {
        std::ofstream(m_folder / p_name, std::ios::binary) << p_text;
    }

    const TestFolder m_folder;
    std::optional<Replaced> m_terms, m_language;
    const std::shared_ptr<LocalizationVariable> m_name = Variable("NAME", "");
    const std::shared_ptr<LocalizationVariable> m_money = Variable("MONEY", "5");
    const Replaced m_variables{
        LocalizationManager::SetGlobalVariables, LocalizationManager::GlobalVariables(), {m_name, m_money}};
};

TEST_F(LocalizedTextTest, FollowsVariablesAndLanguage) {
    LocalizedText text(Term("Hello"));
    std::vector<std::string> changes;
    text.OnTextChanged.Always([&](const std::string& p_text) { changes.push_back(p_text); });
    m_name->SetValue("Ann");
    m_name->SetValue("Ann");
    m_money->SetValue("6");  // the English text does not show it
    TermTable::SetCurrentLanguage("French");
    m_money->SetValue("7");
    LocalizationManager::SetGlobalVariables({Variable("NAME", "Bob")});
    m_name->SetValue("nobody listens any more");
    EXPECT_EQ(changes,
              (std::vector<std::string>{"Hello Ann", "Salut Ann (6)", "Salut Ann (7)", "Salut Bob ({[MONEY]})"}));
}

TEST_F(LocalizedTextTest, GlobalVariablesComeFirst) {
    auto count = LocalizedTextProvider::WithTerm(Term("Count"));
    count.WithLocalVariable("COUNT", "3").WithLocalVariable("COUNT", "4");
    EXPECT_EQ(count.GetText(), "3");
    LocalizationManager::GlobalVariables().push_back(Variable("COUNT", "5"));
    EXPECT_EQ(count.GetText(), "5");

    LocalizationManager::GlobalVariables().push_back(Variable("A1", "global"));
    EXPECT_EQ(LocalizedText(Term("Digit")).Text(), "{[A1]} {[NOBODY]} {[}");
    EXPECT_EQ(LocalizedTextProvider::WithTerm(Term("Digit")).WithLocalVariable("A1", "local").GetText(),
              "local {[NOBODY]} {[}");
}

TEST_F(LocalizedTextTest, MayBeDestroyedByAListener) {
    auto first = std::make_unique<LocalizedText>(Term("Hello"));
    auto second = std::make_unique<LocalizedText>(Term("Hello"));
    first->OnTextChanged.Always([&](const std::string&) { first.reset(), second.reset(); });
    m_name->SetValue("Ann");
    EXPECT_EQ(first, nullptr);
}

TEST_F(LocalizedTextTest, ALabelShowsIt) {
    Engine::Object& object = Engine::Object::Create("Title");
    const auto& shown = object.Add<Engine::Label>().Text();
    auto& label = object.Add<LocalizedLabel>(Term("Hello"));
    m_name->SetValue("Ann");
    EXPECT_EQ(shown, "Hello Ann");
    label.SetLocalizedString(Term("Count"));
    label.ApplyLocalizedText({Variable("COUNT", "3")});
    m_name->SetValue("Bob");
    EXPECT_EQ(shown, "3");
    Engine::Object::Create("Without a label").Add<LocalizedLabel>(Term("Hello"));
}

TEST_F(LocalizedTextTest, MissingTranslationsAreVisible) {
    TermTable::SetCurrentLanguage("French");
    EXPECT_EQ(TermTable::Translate(Term("Count")), "{[COUNT]}");
    EXPECT_EQ(TermTable::Translate(Term("Typo")), "Typo");
    EXPECT_EQ(TermTable::Translate({}), "");
    EXPECT_FALSE(TermTable::SetCurrentLanguage("Klingon"));
    EXPECT_EQ(TermTable::CurrentLanguage(), "French");
}

TEST_F(LocalizedTextTest, TheFirstPreferredLanguageOfTheTablesIsUsed) {
    const std::pair<std::vector<std::string>, const char*> cases[] = {
        {{"Spanish", "French", "English"}, "French"}, {{"Spanish"}, "English"}, {{}, "English"}};
    for (const auto& [preferred, expected] : cases) {
        TermTable::PreferLanguages(preferred);
        TermTable::Load(m_folder);
        EXPECT_EQ(TermTable::CurrentLanguage(), expected);
    }
}

TEST_F(LocalizedTextTest, BrokenTablesAreNamedAndChangeNothing) {
    const std::pair<const char*, const char*> tables[] = {
        {"", "the first row must be"},
        {"Key,English,French\n", "the first row must be"},
        {"Term,English\n", "other languages"},
        {"Term,English,French\nA,b\n", "row 2 (\"A\"): 2 cells, the first row has 3"},
        {"Term,English,French\nA,b,c\n,b,c\n", "row 3 (\"\"): the term is missing"},
        {"Term,English,French\n\n,,\nHello,b,c\n", "row 4 (\"Hello\"): this term occurs before"}};
    for (const auto& [table, expected] : tables) {
        Write("zone.csv", table);
        try {
            TermTable::Load(m_folder);
            ADD_FAILURE() << table;
        } catch (const TermTableError& error) {
            EXPECT_NE(std::string(error.what()).find(expected), std::string::npos) << error.what();
            EXPECT_NE(std::string(error.what()).find("zone.csv"), std::string::npos) << error.what();
        }
    }
    EXPECT_THROW(TermTable::Load(m_folder / "missing"), TermTableError);
    EXPECT_EQ(TermTable::Translate(Term("Count")), "{[COUNT]}");
}

TEST(TermTable, TheTablesOfTheGameCanBeRead) {
    TermTable::Load("content/texts");
    EXPECT_EQ(TermTable::Translate(Term("Common.Yes")), "Yes");
}

TEST(NumberText, HasTheSignsOfThePlayersLanguage) {
    TermTable::Load("content/texts");
    const std::tuple<const char*, const char*> numbers[] = {{"x1.5", "×1,5"},
                                                            {"+10%", "+10\u00a0%"},
                                                            {"12,345K", "12\u00a0345\u00a0K"},
                                                            {"-40", "-40"},
                                                            {"45m", "45\u00a0m"}};
    for (const auto& [english, french] : numbers) {
        EXPECT_EQ(NumberText(english), english);
        const Replaced language(TermTable::SetCurrentLanguage, TermTable::CurrentLanguage(), "French");
        EXPECT_EQ(NumberText(english), french);
        EXPECT_EQ(NumberText(-1234567), "-1\u00a0234\u00a0567");
        EXPECT_EQ(NumberText(999), "999");
    }
}

}
}
