import type { ChatUserRow } from '../../../../server/messaging/records';
import type { DateMode } from '../../core/dates';
import { FileKind, fileType, isOnServer } from '../../core/files';
import { areIdsEqual } from '../../core/records';
import { hasAllWords } from '../../core/text';

/** A colleague in the messenger's list. */
export interface MessengerRow extends ChatUserRow {
  index: number;
  name: string;
  unreadCount: number;
  /** Kind of the file in the latest message; "" for a text. */
  fileKind: FileKind;
}

export interface MessengerFilter {
  search: string;
  isUnreadOnly: boolean;
}

export function messengerRows(
  users: ChatUserRow[],
  unreadCounts: ReadonlyMap<number, number>,
  { search, isUnreadOnly }: MessengerFilter,
): MessengerRow[] {
  return users
    .map((user) => ({
      ...user,
      name: `${user.firstname} ${user.lastname}`,
      unreadCount: unreadCounts.get(Number(user.id)) ?? 0,
      fileKind: user.type === 'text' ? '' : fileType(user.message),
    }))
    .filter(
      ({ name, message, type, unreadCount }) =>
        (unreadCount || !isUnreadOnly) &&
        hasAllWords([name, type === 'text' ? message : ''], search),
    )
    .map((row, index) => ({ ...row, index }));
}

/** Updates the latest message of one user in the list. The server sends its text, or the address of its file. */
export function withMessage(
  users: ChatUserRow[],
  { from, message }: { from: number | string; message: string },
  { sent, companyUrl }: { sent: string; companyUrl: string },
): ChatUserRow[] {
  const isFile = !!companyUrl && isOnServer(message, `${companyUrl}uploads/chat/`);
  const type = isFile ? fileType(message) : 'text';
  return users.map((user) =>
    areIdsEqual(user.id, from) ? { ...user, message, type, sent } : user,
  );
}

/** How a message's time is shown: as time of day today, as day and month this year, else as date. */
export function timeMode(sent: string, today: string): DateMode {
  if (sent.startsWith(today)) return 'time';
  return sent.startsWith(today.slice(0, 4)) ? 'dayMonth' : 'date';
}
