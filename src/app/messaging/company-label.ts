/** The company's name in chat connections and links: the first label of its server's host. */
export function companyLabel(baseUrl: string): string {
  return /^(?:https?:\/\/)?([^./:]*)/i.exec(baseUrl)?.[1] ?? '';
}
