#pragma once

#include <algorithm>
#include <cstdio>
#include <new>
#include <vector>

namespace mostrane {

/// A string literal as a template argument.
template <std::size_t Size>
struct ListName {
    constexpr ListName(const char (&name)[Size]) { std::copy_n(name, Size, text); }
    char text[Size]{};
};

/// The solver's growable list. Indices are signed, and one outside the list yields a spare default
/// element, so -1 ("none") may be looked up. When memory runs out the list says so on standard
/// output, keeps its elements and throws std::bad_alloc, which ends the run.
template <class T, ListName Name, class Allocator = std::allocator<T>>
class RecordList {
public:
    using value_type = T;

    RecordList() = default;
    explicit RecordList(const Allocator& allocator) : m_items(allocator) {}
    RecordList(std::initializer_list<T> items) : m_items(items) {}

    int count() const { return static_cast<int>(m_items.size()); }
    bool empty() const { return m_items.empty(); }

    T& at(int index) { return Holds(index) ? m_items[index] : m_spare; }
    const T& at(int index) const { return Holds(index) ? m_items[index] : m_spare; }
    T& operator[](int index) { return at(index); }
    const T& operator[](int index) const { return at(index); }
    T& back() { return at(count() - 1); }
    const T& back() const { return at(count() - 1); }

    auto begin() { return m_items.begin(); }
    auto end() { return m_items.end(); }
    auto begin() const { return m_items.begin(); }
    auto end() const { return m_items.end(); }

    /// Returns the stored element.
    T& push_back(T item)
    {
        if (m_items.size() == m_items.capacity())
            Grow("push_back", std::max<std::size_t>(8, 2 * m_items.size()));
        return m_items.emplace_back(std::move(item));
    }
    /// Before the element there.
    void Insert(auto place, T item) { m_items.insert(place, std::move(item)); }
    void reserve(int capacity) { Grow("reserve", std::max(capacity, 0)); }

    void clear() { m_items.clear(); }
    /// An index outside the list does nothing.
    void erase(int index)
    {
        if (Holds(index))
            m_items.erase(m_items.begin() + index);
    }
    template <class Predicate>
    void RemoveIf(Predicate predicate)
    {
        std::erase_if(m_items, predicate);
    }
    /// The first element whose `key` member has the value, or the spare.
    template <class Key>
    const T& FindBy(Key key, int value) const
    {
        const auto found = std::ranges::find(m_items, value, key);
        return found == end() ? m_spare : *found;
    }

private:
    bool Holds(int index) const { return static_cast<std::size_t>(index) < m_items.size(); }

    void Grow(const char* operation, std::size_t capacity)
    {
        try {
            m_items.reserve(capacity);
        } catch (const std::bad_alloc&) {
            std::printf("%s.%s: malloc error n=%zux%zu\n", Name.text, operation, sizeof(T),
                        capacity);
            throw;
        }
    }

    std::vector<T, Allocator> m_items;
    T m_spare{};
};

using IList = RecordList<int, "IList">;

} // namespace mostrane
