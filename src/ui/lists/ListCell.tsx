import { type CSSProperties, memo, type ReactNode } from 'react';

export interface ListCellProps {
  item: unknown;
  index: number;
  renderItem(info: { item: unknown; index: number }): ReactNode;
  /** Only compared: another value draws the item again. */
  extraData: unknown;
  separator: ReactNode;
  place: CSSProperties;
}

const isSamePlace = (a: CSSProperties, b: CSSProperties) =>
  a.top === b.top &&
  a.left === b.left &&
  a.marginLeft === b.marginLeft &&
  a.width === b.width &&
  a.height === b.height;

const isSame = (before: ListCellProps, after: ListCellProps) =>
  before.item === after.item &&
  before.index === after.index &&
  before.renderItem === after.renderItem &&
  before.extraData === after.extraData &&
  before.separator === after.separator &&
  isSamePlace(before.place, after.place);

/** The place of one item. It is drawn again only when something of its own changes. */
export const ListCell = memo(function ListCell({ item, index, renderItem, separator, place }: ListCellProps) {
  return (
    <div style={{ ...CELL, ...place }}>
      {renderItem({ item, index })}
      {separator}
    </div>
  );
}, isSame);

const CELL: CSSProperties = { display: 'flex', flexDirection: 'column', flexShrink: 0 };

interface CellPlaces {
  horizontal: boolean;
  itemLength: number;
  numColumns: number;
  columnGap: number;
  /** How much of the list lies before the laid-out part. */
  base: number;
}

/**
 * Rows below each other stand at fixed places. Items side by side stand in line instead, so that a rail is as high as
 * its items: there only the room of those that are not drawn is kept, before the next one.
 */
export function placeCell(
  row: number,
  column: number,
  rowBefore: number | undefined,
  places: CellPlaces,
): CSSProperties {
  const { horizontal, itemLength, numColumns, columnGap, base } = places;
  if (horizontal) {
    const start = row * itemLength - base;
    const end = rowBefore === undefined ? 0 : (rowBefore + 1) * itemLength - base;
    return { width: itemLength, marginLeft: start - end };
  }
  const width = `calc((100% - ${columnGap * (numColumns - 1)}px) / ${numColumns})`;
  const left = column === 0 ? 0 : `calc((100% + ${columnGap}px) / ${numColumns} * ${column})`;
  return { position: 'absolute', top: row * itemLength - base, left, width, height: itemLength };
}
