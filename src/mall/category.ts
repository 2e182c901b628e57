import { type ShallowRef, shallowRef } from 'vue'
import { listOf, server } from '../shell/server'

/** A category of goods. The first level has the parent 0; searches and listings name a category by its value. */
export interface Category {
  id_catelog: number
  id_catelog_parent: number
  level: 1 | 2 | 3
  name_catelog: string
  val_catelog: string
}

/** What each category is called, by its id. The names arrive a moment later. */
export function categoryNames(): ShallowRef<Map<string, string>> {
  const names = shallowRef(new Map<string, string>())
  void server.get<Category[]>('/anon/ic/categorys').then((answer) => {
    const list = listOf(answer?.data)
    names.value = new Map(list.map(({ id_catelog, name_catelog }) => [String(id_catelog), name_catelog]))
  })
  return names
}

export interface Section {
  category: Category
  subCategoryList: Category[]
}

/** Two levels, in the server's order. What comes before its parent, or lies deeper, has no place in them. */
export function sectionsOf(categories: Category[]): Section[] {
  const sections: Section[] = []
  for (const category of categories) {
    if (Number(category.id_catelog_parent) === 0) sections.push({ category, subCategoryList: [] })
    else {
      const parent = sections.find(({ category: { id_catelog } }) => id_catelog === category.id_catelog_parent)
      parent?.subCategoryList.push(category)
    }
  }
  return sections
}
