/** Files, as the server sends them. Types only: see core/records.ts. */
import type { DateTime, JsonText, Path, Url } from '../core/records.ts';

export interface FileRow {
  // one record for uploads, library, leads, estimates, lines, notes, trees
  id: number;
  filepath: Path;
  full_path: Path; // the same
  url: Url;
  message: Url; // the same full address
  name: string;
  filename: string; // the same: the name as sent, cleaned
  original_filename: string; // exactly as sent: held pictures are matched by it
  extension: string; // lower case, no dot
  mime_type: string;
  type: string; // MIME type; of a chat attachment its kind
  checked: boolean; // shown to the client
  client_id: number;
  group: 'clients_files';
  type_file: 'lead' | 'estimate' | 'workorder' | 'invoice';
  paint_id: number | null;
  paint_path: Path;
  paint_source_path: Path | null;
  paint_source_data: JsonText | null;
  created_at: DateTime;
  updated_at: DateTime;
  error?: string; // only in an upload reply: this file was refused
}
