import '../local/service/main'
