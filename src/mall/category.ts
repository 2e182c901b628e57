/** A category of goods. The first level has the parent 0; searches and listings name a category by its value. */
export interface Category {
  id_catelog: number
  id_catelog_parent: number
  level: 1 | 2 | 3
  name_catelog: string
  val_catelog: string
}
