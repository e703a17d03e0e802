/** lg: sign-in, onboarding, request for a company ID. */
export const loginDictionary = {
  clearAppCache: { en: 'Clear app cache', sp: 'Borrar la caché', fr: 'Vider le cache', ar: 'مسح ذاكرة التطبيق' },
  companyID: { en: 'Company ID', sp: 'ID de la empresa', fr: "ID de l'entreprise", ar: 'معرّف الشركة' },
  forgotPassword: { en: 'Forgot password', sp: '¿Olvidaste tu contraseña?', fr: 'Mot de passe oublié', ar: 'هل نسيت كلمة المرور؟' },
  noAccount: { en: "I don't have an account", sp: 'No tengo una cuenta', fr: "Je n'ai pas de compte", ar: 'ليس لدي حساب' },
  password: { en: 'Password', sp: 'Contraseña', fr: 'Mot de passe', ar: 'كلمة المرور' },
  signIn: { en: 'Sign in', sp: 'Iniciar sesión', fr: 'Se connecter', ar: 'تسجيل الدخول' },
  username: { en: 'Username', sp: 'Nombre de usuario', fr: "Nom d'utilisateur", ar: 'اسم المستخدم' },
  verificationPasscode: { en: 'Verification passcode', sp: 'Código de verificación', fr: 'Code de vérification', ar: 'رمز التحقق' },
};
