/*
 * Answers the calls for card templates, collections and decks with protobuf messages. A collection
 * and a deck come from the same rows of the cards table, told apart by in_deck, so a card in the
 * deck stays in the collection. New cards come from GiveCard and GiveBooster, and the handlers
 * here only convert the result. CardMethods ties each handler to its call name and to who may use
 * it.
 */
#include "card.v1.pb.h"
#include "services/Accounts.h"
#include "services/Belongings.h"
#include "services/Methods.h"

namespace Drovix::Services {
namespace {

namespace V1 = ::card::v1;

V1::Card MessageOf(const OwnedCard& p_card) {
    V1::Card card;
    card.set_card_id(p_card.Id);
    card.set_template_id(p_card.Template);
    return card;
}

V1::TemplateMap GetTemplates(Call& p_call, const V1::Empty&) {
    V1::TemplateMap reply;
    for (const CardTemplate& card : p_call.Catalogue.Cards) {
        V1::Template& entry = (*reply.mutable_templates())[card.Id];
        entry.set_id(card.Id);
        entry.set_category(card.Category);
        entry.set_name(card.Name);
        // Rarity goes over by number and not by name, so moving a value in ERarity changes what
        // clients receive.
        entry.set_rarity(static_cast<V1::Rarity>(card.Rarity));
        entry.set_price(card.Price);
    }
    return reply;
}

/// The cards of a user, as a Collection or a Deck. Cards that were removed from the content are left out.
template <class TCards>
TCards CardsOf(Call& p_call, const std::string& p_user) {
    RequireUser(p_call, p_user);
    TCards reply;
    reply.set_user_id(p_user);
    // The flag is 1 for a Deck, which leaves only cards with in_deck 1, and 0 for a Collection,
    // which takes both kinds.
    for (const Row& row : p_call.Db.All("SELECT id, template FROM cards WHERE user = ? AND in_deck >= ?",
                                        {p_user, int64_t{std::is_same_v<TCards, V1::Deck>}}))
        if (FindById(p_call.Catalogue.Cards, row.Text(1)))
            (*reply.mutable_cards())[row.Text(0)] = MessageOf({row.Text(0), row.Text(1)});
    return reply;
}

template <class TCards>
TCards GetCards(Call& p_call, const V1::UserID& p_request) {
    return CardsOf<TCards>(p_call, p_request.id());
}

V1::Card CreateCard(Call& p_call, const V1::CreateCardRequest& p_request) {
    return MessageOf(GiveCard(p_call, p_request.user_id(), p_request.template_id()));
}

V1::CardMap OpenBooster(Call& p_call, const V1::CreateCardsFromBoosterRequest& p_request) {
    V1::CardMap reply;
    for (const OwnedCard& card : GiveBooster(p_call, p_request.user_id(), p_request.booster_id()))
        (*reply.mutable_cards())[card.Id] = MessageOf(card);
    return reply;
}

/// Adds a card to the deck, or removes it.
template <class TRequest>
V1::Deck EditDeck(Call& p_call, const TRequest& p_request) {
    // 1 for AddCardRequest and 0 for RemoveCardRequest, which is the value that in_deck gets.
    constexpr int64_t IS_IN = std::is_same_v<TRequest, V1::AddCardRequest>;
    // The user in the condition keeps a request from changing somebody else's card. SQLite also
    // counts a row that already had the value, so adding a card twice succeeds, and only an
    // unknown or foreign card is refused.
    if (!p_call.Db.Run("UPDATE cards SET in_deck = ? WHERE id = ? AND user = ?",
                       {IS_IN, p_request.card_id(), p_request.user_id()}))
        throw Refusal(EStatus::NotFound, "The user has no such card");
    return CardsOf<V1::Deck>(p_call, p_request.user_id());
}

}

Methods CardMethods() {
    using enum EAccess;
    // The two calls that create cards are wrapped in Once. Repeating a deck edit only sets the
    // same value again.
    return {
        {"card.v1.Templates/GetAll", User, GetTemplates},
        {"card.v1.Collections/Get", Owner, GetCards<V1::Collection>},
        Once({"card.v1.Collections/CreateCard", Server, CreateCard}),
        Once({"card.v1.Collections/CreateCardsFromBooster", Server, OpenBooster}),
        {"card.v1.Decks/Get", Owner, GetCards<V1::Deck>},
        {"card.v1.Decks/AddCard", Server, EditDeck<V1::AddCardRequest>},
        {"card.v1.Decks/RemoveCard", Server, EditDeck<V1::RemoveCardRequest>},
    };
}

}
