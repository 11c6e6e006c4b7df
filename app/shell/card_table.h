#pragma once

#include "console_screens/card_list.h"
#include "shell/route_table.h"

// The cards that rooms put on a page of the console, in the order of their places. Two rooms may share a place.
template <class Place>
class CardTable {
public:
    void add(Place place, const QString &card, RouteTable::MakeModel makeModel) {
        cards_.emplace(place, std::pair(card, std::move(makeModel)));
    }
    std::unique_ptr<CardList> open(PageHandle &page) const {
        auto list = std::make_unique<CardList>();
        for (const auto &[place, card] : cards_)
            list->add(int(place), card.first, card.second(page));
        return list;
    }

private:
    std::multimap<Place, std::pair<QString, RouteTable::MakeModel>> cards_;
};
